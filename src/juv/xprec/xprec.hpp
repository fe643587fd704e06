// Elementary functions in the processor's 80-bit format, for single elements whose result must keep every digit of a
// double through several steps. A routine takes addresses, the result's first, and returns the result's; those with two
// results take the argument first. They report nothing and leave the caller's errno alone. No kernel needs them
// today.
#pragma once
#include <cmath>

#include "frame/keep_errno.hpp"

namespace juv {

using JuvXprec = long double;  // 10 bytes in a slot of 16

#define JUV_XPREC(NAME)                                                   \
    inline JuvXprec* juv_##NAME##l(JuvXprec* result, const JuvXprec* x) { \
        const KeepErrno keep;                                             \
        *result = std::NAME(*x);                                          \
        keep.settle(*result);                                             \
        return result;                                                    \
    }
JUV_XPREC(fabs)
JUV_XPREC(sqrt)
JUV_XPREC(exp)
JUV_XPREC(log)
JUV_XPREC(log1p)
JUV_XPREC(sin)
JUV_XPREC(cos)
JUV_XPREC(tan)
JUV_XPREC(asin)
JUV_XPREC(acos)
JUV_XPREC(atan)
JUV_XPREC(sinh)
JUV_XPREC(cosh)
JUV_XPREC(tanh)
JUV_XPREC(asinh)
JUV_XPREC(acosh)
JUV_XPREC(atanh)
#undef JUV_XPREC

inline JuvXprec* juv_atan2l(JuvXprec* result, const JuvXprec* y, const JuvXprec* x) {
    const KeepErrno keep;
    *result = std::atan2(*y, *x);
    keep.settle(*result);
    return result;
}
// A result may take the place of x.
inline void juv_sincosl(const JuvXprec* x, JuvXprec* sine, JuvXprec* cosine) {
    const JuvXprec argument = *x;
    juv_sinl(sine, &argument);
    juv_cosl(cosine, &argument);
}
inline void juv_sinhcoshl(const JuvXprec* x, JuvXprec* sine, JuvXprec* cosine) {
    const JuvXprec argument = *x;
    juv_sinhl(sine, &argument);
    juv_coshl(cosine, &argument);
}

inline double juv_fabs(double x) { return std::fabs(x); }

}  // namespace juv
