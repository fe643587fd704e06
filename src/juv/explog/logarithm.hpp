// Logarithms to any base. With x = 2^e z and c close to 1/z,
//
//   log x = e log 2 - log c + log(1 + r)      r = z c - 1
//
// A table has log c, and a short polynomial does the rest. Around x = 1, e is 0 and c is 1: there nothing cancels. The
// same holds with another number C in place of 1, and log(c/C) and log(1 + r/C).
#pragma once
#include <concepts>

#include "juv/math/fit.hpp"
#include "juv/math/reduced.hpp"
#include "juv/math/two_part.hpp"

namespace juv {

// The factor that turns natural logarithms into those to a base.
inline constexpr quad NATURAL = 1, BINARY = -1 / ln_quad(0.5), DECIMAL = 1 / (ln_quad(1.25) - 3 * ln_quad(0.5));

template <class T, const quad& FACTOR, int C128 = 128> struct Logarithms {
    using R = Reciprocals<T, C128>;
    static constexpr int N = R::N;

    // High parts are multiples of this: their sum with an exponent's share is exact.
    static constexpr quad UNIT = sizeof(T) == 8 ? 0x1p-40 : 0x1p-15;
    static constexpr T high(quad x) { return T(static_cast<long long>(x / UNIT + (x < 0 ? -0.5 : 0.5)) * UNIT); }

    static constexpr quad exact(int j) { return -ln_quad(quad(R::TABLE[j]) / R::C) * FACTOR; }
    static constexpr auto HIGH = table<T, N>([](int j) { return high(exact(j)); });
    static constexpr auto LOW = table<T, N>([](int j) { return exact(j) - HIGH[j]; });
    static constexpr auto ROUNDED = table<T, N>(exact);

    static constexpr quad LOG2 = -ln_quad(0.5) * FACTOR;
    // For e as Reduced has it.
    static constexpr T LOG2_ROUNDED = T(LOG2) * R::EXPONENT_UNIT, LOG2_HIGH = high(LOG2) * R::EXPONENT_UNIT,
                       LOG2_LOW = T(LOG2 - high(LOG2)) * R::EXPONENT_UNIT;

    // The series of log(1 + r/C) from its term r^FROM on, divided by r^FROM. `coefficient` is that of r^i.
    static constexpr quad coefficient(int i) {
        quad power = i % 2 ? 1 : -1;
        for (int k = 0; k < i; ++k) power /= R::C;
        return FACTOR * power / i;
    }
    // WITHOUT_FIRST leaves out what a number holds of its first coefficient.
    template <int FROM, int TERMS, bool WITHOUT_FIRST = false>
    static constexpr auto SERIES = [] {
        // The last of r belongs to large logarithms, which bear an error better.
        constexpr double LIMIT = 0.97 * R::LIMIT;
        constexpr T LESS = WITHOUT_FIRST ? T(coefficient(FROM)) : T(0);
        return fit<T, TERMS, TIMES_X>(
            -LIMIT, LIMIT, [](quad r) { return series(r, [](int i) { return coefficient(i + FROM); }) - LESS; });
    }();
};

// The C, in 128ths, with which the series begins with r and almost nothing else: a sum with r is quick to do exactly.
template <const quad& FACTOR> constexpr int close_to = FACTOR == NATURAL ? 128 : 55;

// The logarithm to the last bit but one, for such a C, as two parts whose sum is still to be rounded. `small` adds to r
// what its rounding left out.
template <const quad& FACTOR, class V, int C128>
TwoPart<V> logarithm_in_parts(const Reduced<V, C128>& x, std::same_as<V> auto... small) {
    using T = typename V::element;
    using L = Logarithms<T, FACTOR, C128>;
    constexpr T SLOPE = T(L::coefficient(1) - 1);
    constexpr int TERMS = sizeof(T) == 8 ? 8 : 4;
    const V r = (x.r + ... + small);
    TwoPart<V> sum = fast_two_sum(fma(x.e, V(L::LOG2_HIGH), lookup(L::HIGH, x.index)), x.r);
    if constexpr (SLOPE != 0) sum.lo = fma(r, V(SLOPE), sum.lo);
    const V curve = evaluate(L::template SERIES<2, TERMS>, r);
    const V low = fma(x.e, V(L::LOG2_LOW), (lookup(L::LOW, x.index) + ... + small));
    return {sum.hi, fma(r * r, curve, sum.lo) + low};
}
template <const quad& FACTOR, class V, int C128>
V exact_logarithm(const Reduced<V, C128>& x, std::same_as<V> auto... small) {
    const TwoPart<V> sum = logarithm_in_parts<FACTOR>(x, small...);
    return sum.hi + sum.lo;
}

// The logarithm with TERMS terms after r and one rounding after the other.
template <const quad& FACTOR, int TERMS, class V> V fast_logarithm(const Reduced<V>& x, V r) {
    using T = typename V::element;
    using L = Logarithms<T, FACTOR>;
    const V line = fma(r, V(T(FACTOR)), lookup(L::ROUNDED, x.index));
    return fma(x.e, V(L::LOG2_ROUNDED), fma(r * r, evaluate(L::template SERIES<2, TERMS>, r), line));
}

// 1 + x + low, taken apart. What the rounded sum lacks, `tail` adds to r; for x above 1 that need not be exact.
template <class V> struct OnePlus {
    TwoPart<V> sum;
    Reduced<V> reduced;
    V tail;

    explicit OnePlus(V x, std::same_as<V> auto... low)
        : sum(fast_two_sum(V(1), x)), reduced(sum.hi), tail(reduced.gain((sum.lo + ... + low))) {}
    // Lanes without a logarithm, and those too large for the tail.
    typename V::mask special() const {
        using L = std::numeric_limits<typename V::element>;
        return outside(sum.hi, L::min(), L::max() / 4);
    }
};

// The logarithm in two parts, for powers: what is wrong here, an exponent multiplies. The low part may reach 2^-16 of
// the high one.
template <const quad& FACTOR> TwoPart<vd> logarithm_for_powers(const Reduced<vd>& x, std::same_as<vd> auto... small) {
    using L = Logarithms<double, FACTOR>;
    // log(1 + r) = r (K + r (-K/2 + r (K/3 + ...))), the first three terms exactly.
    constexpr double K = double(FACTOR), K_LOW = double(FACTOR - K);
    const vd r = x.r, curve = evaluate(L::template SERIES<3, 9, true>, r);
    const vd start = fma(x.e, vd(L::LOG2_HIGH), lookup(L::HIGH, x.index));
    const TwoPart<vd> inner = add_product(vd(-K / 2), r, vd(double(L::coefficient(3)))),
                      slope = add_product(vd(K), r, inner.hi);
    const vd sum = fma(r, slope.hi, start), taken = start - sum;
    vd low = fnma(taken, vd(K_LOW / K), lookup(L::LOW, x.index) + fma(r, slope.hi, taken));
    // Of a natural logarithm r may take more than half of `start`, and then `taken` is rounded.
    if constexpr (FACTOR != BINARY) low = fma(x.e, vd(L::LOG2_LOW), low + ((start - taken) - sum));
    ((low = fma(small * K, fms(r, r, r), fma(small, vd(K), low))), ...);  // the slope is K / (1 + r)
    return {sum, fma(r, fma(r, fma(r, curve, inner.lo), slope.lo), low)};
}

// Floats do with the first two terms exactly. Random numbers are made of their powers, and keep their bits.
template <const quad& FACTOR> TwoPart<vf> logarithm_for_powers(const Reduced<vf>& x) {
    using L = Logarithms<float, FACTOR>;
    constexpr float K = float(FACTOR), K_LOW = float(FACTOR - K);
    const vf r = x.r, curve = evaluate(L::template SERIES<3, 5>, r);
    const vf start = fma(x.e, vf(L::LOG2_HIGH), lookup(L::HIGH, x.index));
    const TwoPart<vf> square = two_product(r, r), line = add_product(start, r, vf(K)),
                      parabola = add_product(line.hi, square.hi, vf(-K / 2));
    const vf low = fma(square.lo, vf(-K / 2), fma(r, vf(K_LOW), lookup(L::LOW, x.index)));
    const vf rest = fma(square.hi, fma(r, curve, vf(-K_LOW / 2)), low);
    return fast_two_sum(parabola.hi, (line.lo + parabola.lo) + rest);
}

}  // namespace juv
