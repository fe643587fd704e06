// Polynomials with fused steps.
#pragma once
#include "juv/simd/simd.hpp"

namespace juv {

// Coefficients from the highest power down: horner(x, c2, c1, c0) = (c2 x + c1) x + c0. The shortest to write; a long
// one waits for each step, so split it (into even and odd powers, say) where latency counts.
template <class V, class... C> V horner(V x, typename V::element highest, C... rest) {
    V sum = highest;
    ((sum = fma(sum, x, V(typename V::element(rest)))), ...);
    return sum;
}

}  // namespace juv
