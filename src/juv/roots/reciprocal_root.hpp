// 1 / sqrt(x) in a few multiplications: half the exponent, with the bits of the fraction as they fall, is off by at
// most 3.5 %, and a polynomial makes good what x y^2 lacks of 1.
#pragma once
#include "juv/math/fit.hpp"

namespace juv {

// The series of (1 - e)^(-1/2) from e^1 on, divided by e.
template <class T, int TERMS>
inline constexpr auto INVERSE_ROOT = fit<T, TERMS>(-0.07, 0.07, [](quad e) {
    return series(e, [](int i) {
        quad coefficient = 0.5;
        for (int k = 2; k <= i + 1; ++k) coefficient *= quad(2 * k - 1) / (2 * k);
        return coefficient;
    });
});

// For positive normal x, with an error below 3.5 %.
template <class V> V estimated_reciprocal_root(V x) {
    if constexpr (V::size == 8)
        return from_bits(vl(0x5FE6EB50C7B537A9) - (bits(x) >> 1));
    else
        return from_bits(vi(0x5F375A86) - (bits(x) >> 1));
}

// The relative error is about 2^-13 with 2 terms, 2^-21 with 4 and 2^-29 with 6.
template <int TERMS, class V> V reciprocal_root(V x) {
    const V y = estimated_reciprocal_root(x), e = fnma(x * y, y, V(1));
    return fma(y * e, evaluate(INVERSE_ROOT<typename V::element, TERMS>, e), y);
}

}  // namespace juv
