// a^b = 2^(b log2 a) for positive normal a, and everything else by the standard library's function.
#pragma once
#include "frame/errors.hpp"
#include "juv/explog/exponential.hpp"
#include "juv/explog/logarithm.hpp"

namespace juv {

// Lanes whose result 2^t is no normal number. Infinities and NaNs in b make t such.
template <class V> typename V::mask out_of_range(V t) {
    return ~(abs(t) <= std::numeric_limits<typename V::element>::max_exponent - 3);
}

// With all digits, for a reduced base.
template <class V> V exact_power_of(const Reduced<V>& x, V b, typename V::mask& special) {
    const TwoPart<V> log = logarithm_for_powers<BINARY>(x);
    const V t = log.hi * b;
    special = special | out_of_range(t);
    return power_of_2(TwoPart<V>{t, fma(log.lo, b, fms(log.hi, b, t))}).exact();
}
inline constexpr auto exact_power = [](auto a, auto b, auto& special) {
    special = not_positive(a);
    return exact_power_of(Reduced(a), b, special);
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
// For subnormal bases too, and negative ones with whole exponents.
inline constexpr auto power_of_rare_base = [](auto a, auto b, auto& special) {
    using T = typename decltype(a)::element;
    const auto x = reduced_size(a, special);
    const auto r = exact_power_of(x, b, special);
    const auto negative = a < 0, whole = trunc(b) == b, even = trunc(b * T(0.5)) == b * T(0.5);
    special = special | (negative & ~whole);
    return select(negative & ~even, -r, r);
};

inline constexpr auto any_power = [](auto a, auto b, auto& r) {
    r = std::pow(a, b);
    const bool pole = a == 0 && b < 0, undefined = a < 0 && std::isfinite(a) && std::isfinite(b) && b != std::trunc(b);
    return pole || undefined ? Status::domain : Status::ok;
};

}  // namespace juv
