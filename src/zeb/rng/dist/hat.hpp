// Whole numbers by rejection from a hat over their law: a middle part of any shape, and an exponential tail on each
// side of it. Heights are those of the law at its mode or less.
#pragma once
#include "zeb/rng/dist/rejection.hpp"

namespace zeb {

template <class T> struct Hat {
    T low, high;                  // where the tails begin
    T left, right;                // how fast they fall
    T middle, to_left, to_right;  // area of the middle part, with the left tail, and with both

    static constexpr T LEAST = T(1e-35);  // a height that every result reaches; logarithms of 0 would be slow
    static constexpr T NEVER = 2;
};
template <class T> struct Candidate { T x, height; };

template <class T> struct Law {
    T mode, most;           // the likeliest of the numbers 0, 1, 2... and the last
    T first = 0, sign = 1;  // x stands for the result first + sign x
};

// middle(area, v) makes a candidate of the middle part from two uniform numbers, the first one up to that part's area.
// ln_ratio(m, d, ln) finds ln(P(mode + d) / P(mode)) for m distances d. A candidate is right when it is no less than
// the logarithm of its height.
template <class T, class Middle, class LnRatio>
std::int32_t by_hat(StreamState* stream, std::int32_t n, std::int32_t* r, const Law<T>& law, const Hat<T>& hat,
                    const Middle& middle, const LnRatio& ln_ratio) {
    return by_rejection<T>(n, r, [=](int m, T* __restrict x) {
        T u[2 * CANDIDATES], v[CANDIDATES], height[CANDIDATES], d[CANDIDATES], ln[CANDIDATES];
        const std::int32_t status = uniform_floats(stream, 2 * m, u);
        if (status < 0) return status;
        for (int i = 0; i < m; ++i) v[i] = u[2 * i + 1], ln[i] = at_least(hat.LEAST, v[i]);
        Math<T>::ln(m, ln, ln);
        const T per_left = 1 / hat.left, per_right = 1 / hat.right;
        for (int i = 0; i < m; ++i) {
            const T area = u[2 * i] * hat.to_right;
            const bool inside = area <= hat.middle, left = area <= hat.to_left;
            const Candidate<T> central = middle(area, v[i]);
            const T of_tail = std::fma(left ? ln[i] : -ln[i], left ? per_left : per_right, left ? hat.low : hat.high);
            const T tail_height = (area - (left ? hat.middle : hat.to_left)) * v[i] * (left ? hat.left : hat.right);
            const T place = std::floor(inside ? central.x : of_tail), h = inside ? central.height : tail_height;
            // In a tail the height is 0 when v is, which has no place there.
            const bool possible = (h > 0) & (h <= 1) & (place >= 0) & (place <= law.most);
            d[i] = possible ? place - law.mode : 0;
            height[i] = possible ? h : hat.NEVER;
        }
        ln_ratio(m, d, ln);
        Math<T>::ln(m, height, height);
        for (int i = 0; i < m; ++i) {
            const T result = law.sign * (law.mode + d[i]) + law.first;
            x[i] = height[i] <= ln[i] ? result : T(-1);
        }
        return status;
    });
}

}  // namespace zeb
