// Logarithms to any base. With x = 2^e z and c close to 1/z,
//
//   log x = e log 2 - log c + log(1 + r)      r = z c - 1
//
// A table has log c, and a short polynomial does the rest. Around x = 1, e is 0 and c is 1: there nothing cancels.
#pragma once
#include <concepts>

#include "juv/math/fit.hpp"
#include "juv/math/reduced.hpp"
#include "juv/math/two_part.hpp"

namespace juv {

// The factor that turns natural logarithms into those to a base.
inline constexpr quad NATURAL = 1, BINARY = -1 / ln_quad(0.5), DECIMAL = 1 / (ln_quad(1.25) - 3 * ln_quad(0.5));

template <class T, const quad& FACTOR> struct Logarithms {
    static constexpr int N = Reciprocals<T>::N;

    // High parts are multiples of this: their sum with an exponent's share is exact.
    static constexpr quad UNIT = sizeof(T) == 8 ? 0x1p-40 : 0x1p-15;
    static constexpr T high(quad x) { return T(static_cast<long long>(x / UNIT + (x < 0 ? -0.5 : 0.5)) * UNIT); }

    static constexpr quad exact(int j) { return -ln_quad(Reciprocals<T>::TABLE[j]) * FACTOR; }
    static constexpr auto HIGH = table<T, N>([](int j) { return high(exact(j)); });
    static constexpr auto LOW = table<T, N>([](int j) { return exact(j) - HIGH[j]; });
    static constexpr auto ROUNDED = table<T, N>(exact);

    static constexpr quad LOG2 = -ln_quad(0.5) * FACTOR;
    static constexpr T LOG2_HIGH = high(LOG2), LOG2_LOW = T(LOG2 - LOG2_HIGH);

    // The series of log(1 + r) from its term r^FROM on, divided by r^FROM. `coefficient` is that of r^i.
    static constexpr quad coefficient(int i) { return (i % 2 ? FACTOR : -FACTOR) / i; }
    template <int FROM, int TERMS>
    static constexpr auto SERIES = [] {
        constexpr double LIMIT = Reciprocals<T>::LIMIT;
        return fit<T, TERMS>(-LIMIT, LIMIT,
                             [](quad r) { return series(r, [](int i) { return coefficient(i + FROM); }); });
    }();
};

// The logarithm to the last bit but one, plus small terms.
template <const quad& FACTOR, class V> V exact_logarithm(const Reduced<V>& x, std::same_as<V> auto... small) {
    using T = typename V::element;
    using L = Logarithms<T, FACTOR>;
    const V r = x.r, integral = fma(x.e, V(L::LOG2_HIGH), lookup(L::HIGH, x.index));
    TwoPart<V> sum;
    if constexpr (FACTOR == 1) {
        sum = fast_two_sum(integral, r);
    } else {
        constexpr T FIRST = T(FACTOR), FIRST_LOW = T(FACTOR - FIRST);
        sum = add_product(integral, r, V(FIRST));
        sum.lo = fma(r, V(FIRST_LOW), sum.lo);
    }
    const V curve = evaluate(L::template SERIES < 2, sizeof(T) == 8 ? 9 : 3 >, r);
    const V low = fma(x.e, V(L::LOG2_LOW), (lookup(L::LOW, x.index) + ... + small));
    return sum.hi + (fma(r * r, curve, sum.lo) + low);
}

// The logarithm with TERMS terms after r and one rounding after the other.
template <const quad& FACTOR, int TERMS, class V> V fast_logarithm(const Reduced<V>& x, V r) {
    using T = typename V::element;
    using L = Logarithms<T, FACTOR>;
    const V line = fma(r, V(T(FACTOR)), lookup(L::ROUNDED, x.index));
    return fma(x.e, V(T(L::LOG2)), fma(r * r, evaluate(L::template SERIES<2, TERMS>, r), line));
}

// The binary logarithm in two parts, for powers: what is wrong here, an exponent multiplies.
template <class V> TwoPart<V> binary_logarithm(const Reduced<V>& x) {
    using T = typename V::element;
    using L = Logarithms<T, BINARY>;
    // log2(1 + r) = K r - K/2 r^2 + r^3 ..., the first two terms exactly.
    constexpr T K = T(BINARY), K_LOW = T(BINARY - K);
    const V r = x.r, curve = evaluate(L::template SERIES < 3, sizeof(T) == 8 ? 9 : 4 >, r);
    const TwoPart<V> square = two_product(r, r), line = add_product(x.e + lookup(L::HIGH, x.index), r, V(K)),
                     parabola = add_product(line.hi, square.hi, V(-K / 2));
    const V low = fma(square.lo, V(-K / 2), fma(r, V(K_LOW), lookup(L::LOW, x.index)));
    const V rest = fma(square.hi, fma(r, curve, V(-K_LOW / 2)), low);
    return fast_two_sum(parabola.hi, (line.lo + parabola.lo) + rest);
}

}  // namespace juv
