// a^b = 2^(b log2 a) for positive normal a, and everything else by the standard library's function.
#pragma once
#include "frame/errors.hpp"
#include "juv/explog/exponential.hpp"
#include "juv/explog/logarithm.hpp"

namespace juv {

// All lanes but those with an ordinary base whose result 2^t is a normal number. Infinities and NaNs in b make t such.
template <class V> typename V::mask needs_care(V a, V t) {
    return not_positive(a) | ~(abs(t) <= std::numeric_limits<typename V::element>::max_exponent - 3);
}

inline constexpr auto exact_power = [](auto a, auto b, auto& special) {
    using V = decltype(a);
    const TwoPart<V> log = binary_logarithm(Reduced(a));
    const V t = log.hi * b;
    special = needs_care(a, t);
    return power_of_2(TwoPart<V>{t, fma(log.lo, b, fms(log.hi, b, t))}).exact();
};
inline constexpr auto fast_power = [](auto a, auto b, auto& special) {
    using V = decltype(a);
    constexpr bool DOUBLE = sizeof(typename V::element) == 8;
    constexpr int LOG_TERMS = DOUBLE ? 6 : 2, EXP_TERMS = DOUBLE ? 3 : 1;
    const Reduced<V> x(a);
    const V t = fast_logarithm<BINARY, LOG_TERMS>(x, x.r) * b;
    special = needs_care(a, t);
    return power_of_2(TwoPart<V>{t, 0}).template fast<EXP_TERMS>();
};

// Overflow and underflow are no failures here.
inline constexpr auto any_power = [](auto a, auto b, auto& r) {
    r = std::pow(a, b);
    const bool pole = a == 0 && b < 0, undefined = a < 0 && std::isfinite(a) && std::isfinite(b) && b != std::trunc(b);
    return pole || undefined ? Status::domain : Status::ok;
};

}  // namespace juv
