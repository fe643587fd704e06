// Hyperbolic functions and their inverses, each beside the standard library's.
#include <cmath>

#include "juv_compare.hpp"

COMPARE(Unary, Sinh, -10, 10, [](auto x) { return std::sinh(x); })
COMPARE(Unary, Cosh, -10, 10, [](auto x) { return std::cosh(x); })
COMPARE(Unary, Tanh, -5, 5, [](auto x) { return std::tanh(x); })
COMPARE(Unary, Asinh, -10, 10, [](auto x) { return std::asinh(x); })
COMPARE(Unary, Acosh, 1, 10, [](auto x) { return std::acosh(x); })
COMPARE(Unary, Atanh, -1, 1, [](auto x) { return std::atanh(x); })
COMPARE_MORE(NearOne, Unary, Atanh, 0.999999, 1, [](auto x) { return std::atanh(x); })
