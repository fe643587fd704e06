// Candidates for laws with one peak, from a hat in four regions: a triangle that lies below the law, so that all its
// candidates are right; a band on top of its sides; and an exponential tail to the left and to the right.
#pragma once
#include <cmath>

#include "zeb/rng/dist/rejection.hpp"

namespace zeb {

template <class T> struct TriangleHat {
    T middle, half;                // of the triangle; its height is 1, that of the law at its mode
    T band;                        // height of the band
    T left, right;                 // rates of the tails, which begin at the triangle's corners
    T to_band, to_left, to_right;  // area up to the end of each further region

    static constexpr T NEVER = 2;  // a height that no law reaches

    // Makes m candidates from the stream's next numbers. One is right if its height is at most P(x) / P(mode).
    std::int32_t candidates(StreamState* stream, int m, T* __restrict x, T* __restrict height) const {
        constexpr T LEAST = T(1e-35);  // logarithms of 0 are slow
        T u[2 * CANDIDATES], ln[CANDIDATES];
        const std::int32_t status = uniform_floats(stream, 2 * m, u);
        if (status < 0) return status;
        for (int i = 0; i < m; ++i) ln[i] = at_least(LEAST, u[2 * i + 1]);
        Math<T>::ln(m, ln, ln);
        const T low = middle - half, high = middle + half, per_band = 1 / band, per_half = 1 / half;
        const T per_left = 1 / left, per_right = 1 / right;
        for (int i = 0; i < m; ++i) {
            const T area = u[2 * i] * to_right, v = u[2 * i + 1];
            const bool sure = area <= half, in_band = area <= to_band, is_left = area <= to_left;
            const T of_triangle = std::fma(-v, half, middle) + area, of_band = std::fma(area - half, per_band, low);
            const T of_tail = std::fma(is_left ? ln[i] : -ln[i], is_left ? per_left : per_right, is_left ? low : high);
            const T band_height = std::fma(-std::abs(middle - of_band), per_half, std::fma(v, band, T(1)));
            const T tail_height = (area - (is_left ? to_band : to_left)) * v * (is_left ? left : right);
            x[i] = std::trunc(sure ? of_triangle : in_band ? of_band : of_tail);
            const T h = in_band ? band_height : tail_height;  // a tail's is 0 when v is, and has no place then
            height[i] = sure ? LEAST : (h > 0) & (h <= 1) ? h : NEVER;
        }
        return status;
    }
};

}  // namespace zeb
