// The elementary operations, each beside the same operation as a plain loop.
#include <cmath>

#include "juv_compare.hpp"

COMPARE(Binary, Add, 1, 100, [](auto x, auto y) { return x + y; })
COMPARE(Binary, Sub, 1, 100, [](auto x, auto y) { return x - y; })
COMPARE(Binary, Mul, 1, 100, [](auto x, auto y) { return x * y; })
COMPARE(Binary, Div, 1, 100, [](auto x, auto y) { return x / y; })
COMPARE(Unary, Inv, 1, 100, [](auto x) { return 1 / x; })
COMPARE(Unary, Abs, -100, 100, [](auto x) { return std::abs(x); })
COMPARE(Unary, Floor, -100, 100, [](auto x) { return std::floor(x); })
COMPARE(Unary, Round, -100, 100, [](auto x) { return std::round(x); })
COMPARE(Unary, Frac, -100, 100, [](auto x) { return x - std::trunc(x); })

// A short call: what a call costs.
static const bench::Register short_calls([] {
    bench::add<double>("dAdd of 8", _juvdAdd, {1, 100}, 8);
    bench::add<double>("dDiv of 8", _juvdDiv, {1, 100}, 8);
});
