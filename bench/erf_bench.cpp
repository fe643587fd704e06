// Error functions and the normal distribution, of common arguments and in their tails, each beside the standard
// library's function. It has no inverses: their yardstick is a guess and two steps of Newton's method.
#include <cmath>

#include "juv_compare.hpp"

COMPARE(Unary, Erf, -3, 3, [](auto x) { return std::erf(x); })
COMPARE(Unary, Erfc, -3, 3, [](auto x) { return std::erfc(x); })
COMPARE_MORE(InTail, Unary, Erfc, 4, 9, [](auto x) { return std::erfc(x); })

constexpr auto normal = [](auto x) { return std::erfc(x * decltype(x)(-M_SQRT1_2)) / 2; };
COMPARE(Unary, CdfNorm, -4, 4, normal)
COMPARE_MORE(InTail, Unary, CdfNorm, -12, -5, normal)

constexpr auto inverse = [](auto x) {
    using T = decltype(x);
    const T log = std::log(1 - x * x), a = T(4.33) + log / 2, guess = std::sqrt(std::sqrt(a * a - log / T(0.147)) - a);
    T y = std::copysign(guess, x);
    for (int i = 0; i < 2; ++i) y -= (std::erf(y) - x) * T(0.886226925452758) * std::exp(y * y);
    return y;
};
COMPARE(Unary, ErfInv, -1, 1, inverse)
COMPARE_MORE(InTail, Unary, ErfInv, 0.99, 1, inverse)
COMPARE(Unary, ErfcInv, 0, 2, [](auto x) { return inverse(1 - x); })
COMPARE_MORE(InTail, Unary, ErfcInv, 0, 0.01, [](auto x) { return inverse(1 - x); })
COMPARE(Unary, CdfNormInv, 0, 1, [](auto x) { return inverse(2 * x - 1) * decltype(x)(M_SQRT2); })
COMPARE_MORE(InTail, Unary, CdfNormInv, 0, 0.005, [](auto x) { return inverse(2 * x - 1) * decltype(x)(M_SQRT2); })
