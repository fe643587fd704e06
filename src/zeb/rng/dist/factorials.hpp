// Laws made of factorials. Quotients of neighbouring factorials keep the digits that differences of large logarithms
// lose.
#pragma once
#include "zeb/rng/dist/rejection.hpp"

namespace zeb {

// What Stirling's formula leaves of ln (y - 1)! It is so small that floats do.
inline float stirling_rest(float y) {
    const float inverse = 1 / y;
    return std::fma(-1 / 360.f * inverse, inverse, 1 / 12.f) * inverse;
}

// A result x counts something, and other things with it: P(x) is proportional to odds^x, divided by the factorials of
// all N counts. Each grows or falls by 1 with x, equally many of both. They are given for the mode.
template <class T, int N> class FactorialLaw {
    T next[N], sign[N], slope;  // a count and 1; how it changes with x

  public:
    struct Count {
        double at_mode;
        int sign;
    };
    FactorialLaw(const Count (&counts)[N], double odds = 1) {
        for (int k = 0; k < N; ++k) {
            next[k] = T(1 + counts[k].at_mode), sign[k] = T(counts[k].sign);
            odds *= counts[k].sign > 0 ? 1 / double(next[k]) : double(next[k]);
        }
        slope = T(std::log(odds));
    }

    // ln[i] = ln(P(mode + d[i]) / P(mode))
    void operator()(int m, const T* __restrict d, T* __restrict ln) const {
        T quotients[N * CANDIDATES];  // of the counts, each with 1; less 1
        for (int k = 0; k < N; ++k)
            for (int i = 0; i < m; ++i) quotients[k * m + i] = sign[k] / next[k] * d[i];
        Math<T>::log1p(N * m, quotients, quotients);
        for (int i = 0; i < m; ++i) {
            T sum = slope * d[i];
            for (int k = 0; k < N; ++k) {
                const T y = std::fma(sign[k], d[i], next[k]);
                const float rests = stirling_rest(float(next[k])) - stirling_rest(float(y));
                sum += std::fma(T(0.5) - y, quotients[k * m + i], T(rests));
            }
            ln[i] = sum;
        }
    }
};

}  // namespace zeb
