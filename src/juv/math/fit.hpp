// Polynomials that the compiler fits to their functions, in 113-bit arithmetic:
//
//   constexpr auto P = fit<double, 6>(-0.1, 0.1, [](quad x) { return ...; });      6 coefficients, from x^0 up
//   vd y = evaluate(P, x);      or horner(P, x)
//
// They meet the function in the zeros of a Chebyshev polynomial, which keeps the error within a small factor of the
// best that so many coefficients can do.
#pragma once
#include <utility>

#include "juv/math/quad.hpp"
#include "juv/simd/simd.hpp"

namespace juv {

// The sum of c(i) x^i. For |x| < 0.1 and coefficients that don't grow it has all digits.
template <class Coefficient> constexpr quad series(quad x, Coefficient c) {
    quad sum = 0;
    for (int i = 39; i >= 0; --i) sum = sum * x + c(i);
    return sum;
}

constexpr quad cos_quad(quad x) {
    quad term = 1, sum = 1;
    for (int i = 2; i < 60; i += 2) {
        term *= -x * x / (i * (i - 1));
        sum += term;
    }
    return sum;
}

// For a polynomial that is multiplied by x, between limits of opposite signs or from 0 on: an error counts as much as x
// is large. Taking that into account halves the worst one if the number of coefficients is even, and from 0 on makes it
// four times smaller.
inline constexpr bool TIMES_X = true;

template <class T, std::size_t N, bool times_x = false, class F>
constexpr std::array<T, N> fit(double low, double high, F f) {
    // x itself stands in for one zero: for the last one, at 0, or for that in the middle of an odd number.
    const bool from_0 = times_x && low == 0, one_more = from_0 || (times_x && N % 2 == 0);
    const std::size_t zeros = N + one_more, left_out = from_0 ? N : N / 2;
    auto place = [&](std::size_t zero) { return cos_quad(PI * (2 * zero + 1) / (2 * zeros)); };  // between -1 and 1
    const quad half = from_0 ? high / (1 + place(0)) : (quad(high) - low) / 2, middle = high - half;
    quad x[N]{}, difference[N]{};
    for (std::size_t i = 0; i < N; ++i) {
        x[i] = middle + half * place(i + (one_more && i >= left_out));
        difference[i] = f(x[i]);
    }
    // Newton's form of the polynomial through these points, then multiplied out.
    for (std::size_t order = 1; order < N; ++order) {
        for (std::size_t i = N - 1; i >= order; --i) {
            difference[i] = (difference[i] - difference[i - 1]) / (x[i] - x[i - order]);
        }
    }
    quad c[N]{difference[N - 1]};
    for (std::size_t k = N - 1; k-- > 0;) {
        for (std::size_t i = N - 1 - k; i > 0; --i) c[i] = c[i - 1] - x[k] * c[i];
        c[0] = difference[k] - x[k] * c[0];
    }
    std::array<T, N> rounded{};
    for (std::size_t i = 0; i < N; ++i) rounded[i] = T(c[i]);
    return rounded;
}

// The same for a function in pieces, say of a quarter octave each: piece(i) returns the fit of piece i, and
// horner(PIECES<piece, N>, i, x) computes that of each lane's i. [k] is a table of all coefficients of x^k. Each fit is
// a variable of its own, because hundreds of them in one evaluation pass the compilers' limits.
template <auto piece, int i> inline constexpr auto PIECE = piece(i);
template <auto piece, int N> inline constexpr auto PIECES = []<int... i>(std::integer_sequence<int, i...>) {
    constexpr std::array ALL{PIECE<piece, i>...};
    using T = typename decltype(ALL)::value_type::value_type;
    std::array<std::array<T, N>, ALL[0].size()> c{};
    for (std::size_t k = 0; k < c.size(); ++k) {
        for (std::size_t j = 0; j < N; ++j) c[k][j] = ALL[j][k];
    }
    return c;
}
(std::make_integer_sequence<int, N>{});

// The polynomial with coefficients c from x^0 up in the fewest steps, each of which waits for the last.
template <class V, std::size_t N> V horner(const std::array<typename V::element, N>& c, V x) {
    V sum = c[N - 1];
    unrolled<N - 1>([&](int i) { sum = fma(sum, x, V(c[N - 2 - i])); });
    return sum;
}

// The same as a polynomial in x^2 whose coefficients are linear in x: half as many steps wait for each other.
template <class V, std::size_t N> V evaluate(const std::array<typename V::element, N>& c, V x) {
    auto linear = [&](std::size_t i) { return i + 1 < N ? fma(V(c[i + 1]), x, V(c[i])) : V(c[i]); };
    constexpr std::size_t LAST = (N - 1) / 2;
    V sum = linear(2 * LAST);
    if constexpr (LAST > 0) {
        const V square = x * x;
        unrolled<LAST>([&](int i) { sum = fma(sum, square, linear(2 * (LAST - 1 - i))); });
    }
    return sum;
}

// A polynomial for each lane, chosen by its index: c[k] is a table of their coefficients of x^k.
template <class V, std::size_t N, std::size_t SIZE>
V horner(const std::array<std::array<typename V::element, SIZE>, N>& c, typename V::integer index, V x) {
    V sum = lookup(c[N - 1], index);
    unrolled<N - 1>([&](int i) { sum = fma(sum, x, lookup(c[N - 2 - i], index)); });
    return sum;
}

}  // namespace juv
