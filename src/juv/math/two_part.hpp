// Numbers in two parts, hi + lo, with about twice the digits. T is a number or a vector of numbers.
#pragma once
#include <cmath>

#include "juv/simd/simd.hpp"

namespace juv {

// The fused operations under one name for numbers and vectors.
inline double fma(double a, double b, double c) { return __builtin_fma(a, b, c); }
inline float fma(float a, float b, float c) { return __builtin_fmaf(a, b, c); }
inline double fms(double a, double b, double c) { return __builtin_fma(a, b, -c); }
inline float fms(float a, float b, float c) { return __builtin_fmaf(a, b, -c); }

template <class T> struct TwoPart { T hi, lo; };
template <class V> TwoPart<V> select(typename V::mask m, TwoPart<V> a, TwoPart<V> b) {
    return {select(m, a.hi, b.hi), select(m, a.lo, b.lo)};
}

// a + b exactly.
template <class T> TwoPart<T> two_sum(T a, T b) {
    T sum = a + b, b_in_sum = sum - a;
    return {sum, (a - (sum - b_in_sum)) + (b - b_in_sum)};
}
// The same for |a| >= |b| or a = 0, in half the steps.
template <class T> TwoPart<T> fast_two_sum(T a, T b) {
    T sum = a + b;
    return {sum, b - (sum - a)};
}
// a b exactly.
template <class T> TwoPart<T> two_product(T a, T b) {
    T product = a * b;
    return {product, fms(a, b, product)};
}
// c + a b, but for the last bits of lo, for |c| >= 2 |a b| or c = 0.
template <class T> TwoPart<T> add_product(T c, T a, T b) {
    T sum = fma(a, b, c);
    return {sum, fma(a, b, c - sum)};
}

}  // namespace juv
