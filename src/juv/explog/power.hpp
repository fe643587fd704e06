// a^b = 2^(b log2 |a|), and by the standard library's function what that doesn't define.
#pragma once
#include "juv/explog/exponential.hpp"
#include "juv/explog/logarithm.hpp"
#include "juv/math/failures.hpp"

namespace juv {

// Lanes whose result 2^t is no normal number. Infinities and NaNs in b make t such.
template <class V> typename V::mask out_of_range(V t) {
    return ~(abs(t) <= std::numeric_limits<typename V::element>::max_exponent - 3);
}

// log2(x) b, the exponent of the result.
template <class V> TwoPart<V> binary_exponent(const Reduced<V>& x, V b) {
    const TwoPart<V> log = logarithm_for_powers<BINARY>(x);
    // The low part of a double's logarithm may be large enough to count here.
    const V t = sizeof(typename V::element) == 8 ? fma(log.lo, b, log.hi * b) : log.hi * b;
    return {t, fma(log.lo, b, fms(log.hi, b, t))};
}

inline constexpr auto exact_power = [](auto a, auto b, auto& special) {
    const auto exponent = binary_exponent(Reduced(a), b);
    special = not_positive(a) | out_of_range(exponent.hi);
    return power_of_2(exponent).exact();
};
inline constexpr auto fast_power = [](auto a, auto b, auto& special) {
    using V = decltype(a);
    constexpr bool DOUBLE = sizeof(typename V::element) == 8;
    constexpr int LOG_TERMS = DOUBLE ? 6 : 2;
    const Reduced<V> x(a);
    const V t = fast_logarithm<BINARY, LOG_TERMS>(x, x.r) * b;
    special = not_positive(a) | out_of_range(t);
    return power_of_2(TwoPart<V>{t, 0}).fast();
};

// The same for results of any size, subnormal bases, and negative ones with whole exponents. With a positive exponent,
// zeros, infinities and NaNs are their own powers.
inline constexpr auto power_of_any_size = [](auto a, auto b, auto& special) {
    using V = decltype(a);
    using L = std::numeric_limits<typename V::element>;
    constexpr auto FAR = typename V::element(L::max_exponent + L::digits + 2);
    typename V::mask itself = 0;
    const TwoPart<V> exponent = binary_exponent(reduced_size(a, itself), b);
    const V t = min(V(FAR), max(V(-FAR), exponent.hi)), low = select(t == exponent.hi, exponent.lo, V(0));
    const V r = select(itself, abs(a + a), power_of_2(TwoPart<V>{t, low}).exact_of_any_size());
    const auto whole = trunc(b) == b, even = trunc(b * 0.5f) == b * 0.5f;
    special = (itself & ~(b > 0)) | ((a < 0) & ~whole) | ~(abs(b) <= L::max());
    raise_range_flags(~(itself | special), r);
    return select(whole & ~even, copysign(r, a), r);
};

inline constexpr auto any_power = [](auto a, auto b, auto& r) {
    const bool pole = a == 0 && b < 0, undefined = a < 0 && std::isfinite(a) && std::isfinite(b) && b != std::trunc(b);
    r = std::pow(a, b);
    return pole || undefined ? Status::domain : Status::ok;
};

}  // namespace juv
