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

// For positive normal x. The relative error is about 2^-13 with 2 terms, 2^-21 with 4 and 2^-29 with 6.
template <int TERMS, class V> V reciprocal_root(V x) {
    using T = typename V::element;
    constexpr auto MAGIC = [] {
        if constexpr (sizeof(T) == 8)
            return std::int64_t(0x5FE6EB50C7B537A9);
        else
            return std::int32_t(0x5F375A86);
    }();
    const V y = from_bits(typename V::integer(MAGIC) - (bits(x) >> 1));
    const V e = fnma(x * y, y, V(1));
    return fma(y * e, evaluate(INVERSE_ROOT<T, TERMS>, e), y);
}

}  // namespace juv
