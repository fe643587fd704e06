// The gamma function and its logarithm, of common, of negative and of large arguments, beside the standard library's.
#include <cmath>

#include "juv_compare.hpp"

COMPARE(Unary, LGamma, 0.1, 50, [](auto x) { return std::lgamma(x); })
COMPARE_MORE(OfNegative, Unary, LGamma, -10, 0, [](auto x) { return std::lgamma(x); })
COMPARE_MORE(OfLarge, Unary, LGamma, 200, 1e6, [](auto x) { return std::lgamma(x); })
COMPARE(Unary, TGamma, 0.1, 30, [](auto x) { return std::tgamma(x); })
COMPARE_MORE(OfNegative, Unary, TGamma, -10, 0, [](auto x) { return std::tgamma(x); })
COMPARE_MORE(OfLarge, Unary, TGamma, 200, 1000, [](auto x) { return std::tgamma(x); })
