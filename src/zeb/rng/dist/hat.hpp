// Whole numbers by rejection from a hat over their law: a middle part of any shape, and two exponential tails. Heights
// are shares of that of the law at its mode.
#pragma once
#include "zeb/rng/dist/rejection.hpp"

namespace zeb {

template <class T> struct Tail {
    T start, per_rate;  // it reaches as far as start + per_rate ln(v) for a uniform v
    T rate;             // how fast it falls
    T end;              // the hat's area up to and with this tail
};

// `rate` is positive in a tail to the left, which begins `height` high.
template <class T> Tail<T> tail(T before, T start, T rate, T height) {
    const T per_rate = 1 / rate;
    return {start, per_rate, std::abs(rate), std::fma(std::abs(per_rate), height, before)};
}

template <class T> struct Hat {
    T middle;  // its area
    Tail<T> first, second;

    static constexpr T NEVER = 2;  // a height that no result reaches
};
template <class T> struct Candidate { T x, height; };

template <class T> struct Law {
    T mode, most;           // the likeliest of the numbers 0, 1, 2... and the last
    T first = 0, sign = 1;  // x stands for the result first + sign x
};

// middle(area, v) makes a candidate of the middle part from two uniform numbers, the first one up to that part's area.
// ln_ratio(m, d, ln) finds ln(P(mode + d) / P(mode)) for m distances d. A candidate is right when it is no less than
// the logarithm of its height. Results that are too large for the type become its largest number. U is the type of the
// uniform numbers: floats don't reach each place of a law that is wider than 100,000.
template <class U = float, class T, class Middle, class LnRatio>
std::int32_t by_hat(StreamState* stream, std::int32_t n, std::int32_t* r, const Law<T>& law, const Hat<T>& hat,
                    const Middle& middle, const LnRatio& ln_ratio) {
    return by_rejection<T>(n, r, [&](int m, T* __restrict x) {
        T u[2 * CANDIDATES], v[CANDIDATES], height[CANDIDATES], d[CANDIDATES], ln[CANDIDATES];
        const std::int32_t status = uniform_pairs<U>(stream, m, u);
        if (status < 0) return status;
        for (int i = 0; i < m; ++i) v[i] = u[2 * i + 1], ln[i] = at_least(LEAST<T>, v[i]);
        Math<T>::ln(m, ln, ln);
        // Copies, since a choice between captured values doesn't become vectors.
        const auto [middle_area, a, b] = hat;
        const auto [mode, most, first, sign] = law;
        const Middle of_middle = middle;
        for (int i = 0; i < m; ++i) {
            const T area = u[2 * i] * b.end;
            const bool inside = area <= middle_area, in_first = area <= a.end;
            const Candidate<T> central = of_middle(area, v[i]);
            const T of_tail = std::fma(ln[i], in_first ? a.per_rate : b.per_rate, in_first ? a.start : b.start);
            const T tail_height = (area - (in_first ? middle_area : a.end)) * v[i] * (in_first ? a.rate : b.rate);
            const T place = std::floor(inside ? central.x : of_tail), h = inside ? central.height : tail_height;
            // In a tail the height is 0 when v is, which has no place there.
            const bool possible = (h > 0) & (h <= 1) & (place >= 0) & (place <= most);
            d[i] = possible ? place - mode : 0;
            height[i] = possible ? h : Hat<T>::NEVER;
        }
        ln_ratio(m, d, ln);
        Math<T>::ln(m, height, height);
        for (int i = 0; i < m; ++i) {
            const T result = sign * (mode + d[i]) + first;
            x[i] = height[i] <= ln[i] ? std::min(result, LARGEST<T>) : T(-1);
        }
        return status;
    });
}

// A middle part that is a triangle below the law, so that all its candidates are right, and a band on top of its sides.
template <class T> struct Peak {
    T centre, half, band;

    T low() const { return centre - half; }
    T high() const { return centre + half; }

    // The tails begin where the triangle ends, as high as `left_height` and the band. To a step beyond, the law falls
    // by the shares `left` and `right`.
    Hat<T> hat(T left, T right, T left_height) const {
        const auto rate = [](double share) { return T(share * std::fma(0.5, share, 1.0)); };  // about -ln(1 - share)
        const T middle = T(std::fma(2.0 * half, double(band), double(half)));
        const Tail<T> first = tail(middle, low(), rate(left), left_height);
        return {middle, first, tail(first.end, high(), -rate(right), band)};
    }
    auto middle() const {
        return [centre = centre, half = half, band = band, low = low(), per_half = 1 / half, per_band = 1 / band](
                   T area, T v) {
            const T of_triangle = std::fma(-v, half, centre) + area, of_band = std::fma(area - half, per_band, low);
            const T height = std::fma(-std::abs(centre - of_band), per_half, std::fma(v, band, T(1)));
            const bool sure = area <= half;
            return Candidate<T>{sure ? of_triangle : of_band, sure ? LEAST<T> : height};
        };
    }
};

}  // namespace zeb
