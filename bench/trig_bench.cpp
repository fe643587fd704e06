// Trigonometric functions of common and of huge angles, each beside the standard library's.
#include <cmath>

#include "juv_compare.hpp"

#define COMPARE_ANGLES(SHAPE, NAME, ...)       \
    COMPARE(SHAPE, NAME, -10, 10, __VA_ARGS__) \
    COMPARE_MORE(OfHuge, SHAPE, NAME, 1e10, 1e30, __VA_ARGS__)

struct Both {
    static auto first(auto x) { return std::sin(x); }
    static auto second(auto x) { return std::cos(x); }
};
COMPARE_ANGLES(Unary, Sin, [](auto x) { return std::sin(x); })
COMPARE_ANGLES(Unary, Cos, [](auto x) { return std::cos(x); })
COMPARE_ANGLES(TwoResults, SinCos, Both())
COMPARE_ANGLES(Unary, Tan, [](auto x) { return std::tan(x); })
