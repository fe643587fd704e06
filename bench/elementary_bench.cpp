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

// Complex numbers, beside the standard library's.
#define COMPARE_COMPLEX(NAME, OP)                                                  \
    static const bench::Register NAME##_complex([] {                               \
        using F = decltype([](auto x, auto y) { return x OP y; });                 \
        bench::Binary<JuvComplexDouble>* z = bench::loop<JuvComplexDouble, F>;     \
        bench::Binary<JuvComplexFloat>* c = bench::loop<JuvComplexFloat, F>;       \
        bench::add<JuvComplexDouble>("z" #NAME "/HA", _juvz##NAME, {1, 100});      \
        bench::add<JuvComplexDouble>("z" #NAME "/EP", _juvz##NAME##_26, {1, 100}); \
        bench::add<JuvComplexDouble>("z" #NAME "/loop", z, {1, 100});              \
        bench::add<JuvComplexFloat>("c" #NAME "/HA", _juvc##NAME, {1, 100});       \
        bench::add<JuvComplexFloat>("c" #NAME "/EP", _juvc##NAME##_11, {1, 100});  \
        bench::add<JuvComplexFloat>("c" #NAME "/loop", c, {1, 100});               \
    });
COMPARE_COMPLEX(Add, +)
COMPARE_COMPLEX(Mul, *)
COMPARE_COMPLEX(Div, /)

// A short call: what a call costs.
static const bench::Register short_calls([] {
    bench::add<double>("dAdd of 8", _juvdAdd, {1, 100}, 8);
    bench::add<double>("dDiv of 8", _juvdDiv, {1, 100}, 8);
});
