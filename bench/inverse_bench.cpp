// Inverse trigonometric functions, each beside the standard library's.
#include <cmath>

#include "juv_compare.hpp"

COMPARE(Unary, Asin, -1, 1, [](auto x) { return std::asin(x); })
COMPARE(Unary, Acos, -1, 1, [](auto x) { return std::acos(x); })
COMPARE(Unary, Atan, -5, 5, [](auto x) { return std::atan(x); })
COMPARE(Binary, Atan2, -5, 5, [](auto y, auto x) { return std::atan2(y, x); })
