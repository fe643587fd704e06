// Probabilities made of factorials, beside that of the most likely result: quotients of neighbouring factorials keep
// the digits that differences of large logarithms lose.
#pragma once
#include "zeb/rng/dist/rejection.hpp"

namespace zeb {

// What Stirling's formula leaves of ln (y - 1)! It is so small that floats do.
inline float stirling_rest(float y) {
    const float inverse = 1 / y;
    return std::fma(-1 / 360.f * inverse, inverse, 1 / 12.f) * inverse;
}

// The most likely result counts something `count` times, and a result that lies d from it counts it count + sign d
// times. Adds ln(count! / (count + sign d)!) to ln[i], for each d[i], but for sign d (1 - ln(count + 1)).
template <class T> void divide_by_factorials(int m, const T* __restrict d, T sign, T count, T* __restrict ln) {
    const T next = 1 + count, step = sign / next, rest = stirling_rest(float(next));
    T quotient[CANDIDATES];
    for (int i = 0; i < m; ++i) quotient[i] = step * d[i];
    Math<T>::log1p(m, quotient, quotient);
    for (int i = 0; i < m; ++i) {
        const T y = std::fma(sign, d[i], next);
        ln[i] += std::fma(T(0.5) - y, quotient[i], rest - stirling_rest(float(y)));
    }
}

}  // namespace zeb
