// Polynomials that the compiler fits to a function:
//
//   constexpr auto P = fit<double, 6>([](quad h) { return 1 / sqrt_quad(1 - h); }, -0.07, 0.07);
//   horner(h, P)
#pragma once
#include <numbers>

#include "juv/math/polynomial.hpp"
#include "juv/math/table.hpp"

namespace juv {

// The N coefficients, highest power first, of the polynomial that equals f in the Chebyshev points between low and
// high. Its largest error is up to three times that of the best polynomial, less than one more coefficient gains.
template <class T, int N, class F> constexpr std::array<T, N> fit(F f, quad low, quad high) {
    auto cosine = [](quad x) {
        quad term = 1, sum = 1;
        for (int k = 2; k < 40; k += 2) sum += term *= -x * x / (k * (k - 1));
        return sum;
    };
    quad point[N]{}, difference[N]{};  // the divided differences of Newton's form
    for (int i = 0; i < N; ++i) {
        point[i] = (low + high + (high - low) * cosine((i + 0.5) * std::numbers::pi / N)) / 2;
        difference[i] = f(point[i]);
    }
    for (int order = 1; order < N; ++order) {
        for (int i = N - 1; i >= order; --i)
            difference[i] = (difference[i] - difference[i - 1]) / (point[i] - point[i - order]);
    }
    quad c[N]{};
    for (int i = N - 1; i >= 0; --i) {  // c(x) becomes c(x) (x - point[i]) + difference[i]
        for (int k = N - 1; k > 0; --k) c[k] = c[k - 1] - point[i] * c[k];
        c[0] = difference[i] - point[i] * c[0];
    }
    return table<T, N>([&](int k) { return c[N - 1 - k]; });
}

template <class V, std::size_t N> V horner(V x, const std::array<typename V::element, N>& coefficients) {
    return std::apply([&](auto... c) { return horner(x, c...); }, coefficients);
}

}  // namespace juv
