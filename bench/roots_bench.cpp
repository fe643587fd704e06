// Roots, each beside the standard library's function.
#include <cmath>

#include "juv_compare.hpp"

COMPARE(Unary, Sqrt, 1, 100, [](auto x) { return std::sqrt(x); })
COMPARE(Unary, InvSqrt, 1, 100, [](auto x) { return 1 / std::sqrt(x); })
COMPARE(Unary, Cbrt, 1, 100, [](auto x) { return std::cbrt(x); })
COMPARE(Unary, InvCbrt, 1, 100, [](auto x) { return 1 / std::cbrt(x); })
COMPARE(Unary, Pow2o3, 1, 100, [](auto x) { return std::cbrt(x * x); })
COMPARE(Unary, Pow3o2, 1, 100, [](auto x) { return x * std::sqrt(x); })
COMPARE(Binary, Hypot, 1, 100, [](auto x, auto y) { return std::hypot(x, y); })
