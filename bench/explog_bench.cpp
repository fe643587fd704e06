// Exponentials, logarithms and powers, each beside the standard library's function.
#include <cmath>

#include "juv_compare.hpp"

COMPARE(Unary, Exp, -10, 10, [](auto x) { return std::exp(x); })
COMPARE_MORE(InTail, Unary, Exp, -1000, -700, [](auto x) { return std::exp(x); })
COMPARE(Unary, Expm1, -2, 2, [](auto x) { return std::expm1(x); })
COMPARE(Unary, Ln, 0.1, 100, [](auto x) { return std::log(x); })
COMPARE(Unary, Log10, 0.1, 100, [](auto x) { return std::log10(x); })
COMPARE(Unary, Log1p, -0.5, 5, [](auto x) { return std::log1p(x); })
COMPARE(Binary, Pow, 0.1, 10, [](auto x, auto y) { return std::pow(x, y); })
