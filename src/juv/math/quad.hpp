// Functions in 113-bit arithmetic, for the constants and tables that the compiler computes:
//
//   constexpr auto EXP2 = table<double, 16>([](int j) { return exp2_quad(j, 16); });       2^(j/16)
#pragma once
#include <limits>
#include <numbers>

#include "common/table.hpp"

namespace juv {

using wex::ln_quad, wex::quad, wex::table;

inline constexpr quad PI = std::numbers::pi_v<quad>;

constexpr quad sqrt_quad(quad x) {  // by Newton's method, which comes from above
    quad root = x < 1 ? 1 : x;
    for (quad next = 0; (next = (root + x / root) / 2) < root;) root = next;
    return root;
}

constexpr quad cbrt_quad(quad x) {  // x between 1/4 and 4
    quad root = 1;
    for (int i = 0; i < 12; ++i) root = (2 * root + x / (root * root)) / 3;
    return root;
}

// 2^(j/n) for 0 <= j < n, n a power of two: the product of the roots 2^(1/2), 2^(1/4), ... that j's bits choose.
constexpr quad exp2_quad(int j, int n) {
    quad product = 1, root = 2;
    for (int bit = n / 2; bit; bit /= 2) {
        root = sqrt_quad(root);
        if (j & bit) product *= root;
    }
    return product;
}

// tanh(r) / r for square = r^2, |r| < 11. A negative square is that of an imaginary r: then it is tan|r| / |r|, |r|
// < 1.55.
constexpr quad tangent_ratio(quad square) {
    quad fraction = 0;
    for (int n = square < 3 ? 39 : 99; n > 1; n -= 2) fraction = square / (n + fraction);
    return 1 / (1 + fraction);
}

// Whether x is a number of type T but for a small part of its last place. Tables of such values need no low parts.
template <class T> constexpr bool almost_number(quad x) {
    constexpr quad UNIT = std::numeric_limits<T>::epsilon(), LIMIT = sizeof(T) == 8 ? 0x1p-10 : 0x1p-9;
    const quad off = (x / T(x) - 1) / UNIT;
    return -LIMIT < off && off < LIMIT;
}

}  // namespace juv
