// Roots and fixed powers, each beside the standard library's function.
#include <cmath>

#include "juv_compare.hpp"

COMPARE(Unary, Sqrt, 1, 100, [](auto x) { return std::sqrt(x); })
COMPARE(Unary, InvSqrt, 1, 100, [](auto x) { return 1 / std::sqrt(x); })
COMPARE(Unary, Cbrt, -100, 100, [](auto x) { return std::cbrt(x); })
COMPARE(Unary, InvCbrt, 1, 100, [](auto x) { return 1 / std::cbrt(x); })
COMPARE(Unary, Pow2o3, 1, 100, [](auto x) { return std::pow(x, decltype(x)(2) / 3); })
COMPARE(Unary, Pow3o2, 1, 100, [](auto x) { return std::pow(x, decltype(x)(1.5)); })
COMPARE(Binary, Hypot, 1, 100, [](auto x, auto y) { return std::hypot(x, y); })
