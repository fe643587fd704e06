// Numbers in two parts with the operators of plain ones, so that one formula serves both: single precision computes it
// in plain doubles, double precision in these. They err by some 2^-59, also where a sum cancels half of its digits.
#pragma once
#include "juv/math/two_part.hpp"

namespace juv {

using Exact = TwoPart<vd>;

inline Exact operator-(Exact a) { return {-a.hi, -a.lo}; }
inline Exact operator+(Exact a, Exact b) {
    const Exact sum = two_sum(a.hi, b.hi);
    return {sum.hi, sum.lo + (a.lo + b.lo)};
}
inline Exact operator*(Exact a, Exact b) {
    const vd p = a.hi * b.hi;
    return {p, fma(a.hi, b.lo, fma(a.lo, b.hi, fms(a.hi, b.hi, p)))};
}
inline Exact operator*(Exact a, double power_of_2) { return {a.hi * power_of_2, a.lo * power_of_2}; }

// a / b where `inverse` is 1 / b within 2^-30.
inline vd quotient(vd a, vd, vd inverse) { return a * inverse; }
inline Exact quotient(Exact a, Exact b, vd inverse) {
    const vd q = a.hi * inverse;
    return fast_two_sum(q, (fnma(q, b.hi, a.hi) + fnma(q, b.lo, a.lo)) * inverse);
}
inline Exact operator/(Exact a, Exact b) { return quotient(a, b, 1 / b.hi); }
// The rounded quotient, a zero too with the sign of a.
inline vd divide(vd a, vd b) { return a * (1 / b); }
inline vd divide(Exact a, Exact b) {
    const vd inverse = 1 / b.hi, q = a.hi * inverse;
    return copysign(fma(fnma(q, b.hi, a.hi) + fnma(q, b.lo, a.lo), inverse, q), a.hi);
}

// Sum and product of plain numbers as an F, which is vd or Exact.
template <class F> F add(vd a, vd b) {
    if constexpr (std::is_same_v<F, Exact>)
        return two_sum(a, b);
    else
        return a + b;
}
template <class F> F multiply(vd a, vd b) {
    if constexpr (std::is_same_v<F, Exact>)
        return two_product(a, b);
    else
        return a * b;
}
// x with a low part below a unit of the high one. It may have been up to a tenth.
inline vd tidy(vd x) { return x; }
inline Exact tidy(Exact x) {
    const Exact sum = fast_two_sum(x.hi, x.lo);
    return {copysign(sum.hi, x.hi), sum.lo};  // a zero keeps its sign
}

}  // namespace juv
