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

// A result x counts something, and other things with it, which grow or fall by 1 when x grows. P(x) is proportional to
// odds^x and to the factorial of each count to a power: -1 divides. The counts are given for the mode.
template <class T, int N> class FactorialLaw {
    template <class, int> friend class FactorialLaw;
    T next[N], sign[N], power[N], slope;  // a count and 1; how it changes with x

  public:
    struct Count {
        double at_mode;
        int sign, power = -1;
    };
    FactorialLaw(const Count (&counts)[N], double odds = 1) {
        int growth = 0;
        for (int k = 0; k < N; ++k) {
            next[k] = T(1 + counts[k].at_mode), sign[k] = T(counts[k].sign), power[k] = T(counts[k].power);
            odds *= counts[k].sign * counts[k].power > 0 ? double(next[k]) : 1 / double(next[k]);
            growth += counts[k].sign * counts[k].power;
        }
        slope = T(std::log(odds) - growth);
    }
    template <class U> explicit FactorialLaw(const FactorialLaw<U, N>& other) : slope(T(other.slope)) {
        for (int k = 0; k < N; ++k)
            next[k] = T(other.next[k]), sign[k] = T(other.sign[k]), power[k] = T(other.power[k]);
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
                sum -= power[k] * std::fma(T(0.5) - y, quotients[k * m + i], T(rests));
            }
            ln[i] = sum;
        }
    }
};

}  // namespace zeb
