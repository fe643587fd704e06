// The less accurate kernels' ways to a sine or a tangent.
#pragma once
#include "juv/trig/sine.hpp"

namespace juv {

// With one rounding after the other: x - k times QUARTERS quarter turns,
template <int QUARTERS, bool ROUGH, class V> V rest(V x, V k) {
    using Q = Quarter<typename V::element>;
    const V r = fnma(k, V(QUARTERS * Q::HIGH), x);
    if constexpr (ROUGH) return fnma(k, V(QUARTERS * Q::REST), r);
    return fnma(k, V(QUARTERS * Q::LOW), fnma(k, V(QUARTERS * Q::MIDDLE), r));
}
// r (1 + w p(w)), where the least number keeps the sign of a zero,
template <class V, std::size_t N> V odd_series(const std::array<typename V::element, N>& p, V r, V w) {
    return fma(r, fma(w, horner(p, w), V(std::numeric_limits<typename V::element>::min())), r);
}
// and f(quarters, r, r^2).
template <auto f, bool ROUGH = false>
constexpr auto fast = [](auto x, auto& special) {
    using V = decltype(x);
    using Q = Quarter<typename V::element>;
    special = too_large(x);
    const V t = fma(x, V(Q::INVERSE), V(Q::ROUNDER)), r = rest<1, ROUGH>(x, t - Q::ROUNDER);
    return f(bits(t), r, r * r);
};

}  // namespace juv
