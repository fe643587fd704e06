// Numbers with as many digits as it takes, for the compiler: the reduction of huge angles needs pi to a thousand bits.
#pragma once
#include <cstdint>

#include "juv/math/quad.hpp"

namespace juv {

// A positive number to base 2^32, with one digit before the point and N - 1 after it.
template <int N> struct Digits {
    std::uint32_t digit[N]{};

    constexpr void scale(std::uint32_t factor, std::uint32_t divisor) {
        std::uint64_t rest = 0, carry = 0;
        for (auto& d : digit) {
            rest = rest % divisor << 32 | d;
            d = std::uint32_t(rest / divisor);
        }
        for (int i = N; i-- > 0; carry >>= 32) digit[i] = std::uint32_t(carry += std::uint64_t(digit[i]) * factor);
    }
    // The part of the number that `count` of its binary digits make. Digit 31 is the last one before the point: they
    // must reach it, unless all are zeros, as those before digit 0.
    constexpr quad part(int first, int count) const {
        quad sum = 0;
        for (int i = first; i < first + count; ++i) sum = 2 * sum + (i < 0 ? 0 : digit[i / 32] >> (31 - i % 32) & 1);
        for (int i = 31; i < first + count - 1; ++i) sum /= 2;
        return sum;
    }
};

inline constexpr auto HALF_PI = [] {  // 1 + 1/3 (1 + 2/5 (1 + 3/7 (...)))
    Digits<8> x;
    for (int n = 220; n >= 0; --n) {
        x.scale(n + 1, 2 * n + 3);
        ++x.digit[0];
    }
    return x;
}();
inline constexpr auto SIXTEEN_BY_PI = [] {  // Ramanujan's series, the sum of (2n choose n)^3 (42 n + 5) / 2^(12 n)
    Digits<40> x;
    for (int n = 205; n >= 0; --n) {
        for (int k = 0; k < 3; ++k) x.scale(2 * n + 1, 8 * (n + 1));
        x.digit[0] += 42 * n + 5;
    }
    return x;
}();

}  // namespace juv
