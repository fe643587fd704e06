// Arguments brought close to 1, for logarithms and roots:
//
//   x = 2^e z, z about 0.7 to 1.4      r = z c - 1
//
// The first bits of z choose c, which is close to 1/z and has few bits, from a table. Around z = 1, c is 1.
#pragma once
#include <bit>
#include <cstdint>
#include <limits>

#include "juv/math/table.hpp"
#include "juv/simd/simd.hpp"

namespace juv {

template <class T> struct Reciprocals {
    using Bits = std::conditional_t<sizeof(T) == 8, std::int64_t, std::int32_t>;
    static constexpr int N = sizeof(T) == 8 ? 16 : 32;  // intervals of z, as many as one permutation finds
    static constexpr int FRACTION = std::numeric_limits<T>::digits - 1,
                         SHIFT = FRACTION - std::countr_zero(unsigned(N));
    // The bits of the least z. Intervals are 1/2N wide below 1 and 1/N above; one has its middle at 1.
    static constexpr Bits FIRST = std::bit_cast<Bits>(T(1) - T(1) / (4 * N)) - (Bits(9 * N / 16) << SHIFT);
    static constexpr double LIMIT = (sizeof(T) == 8 ? 0.55 : 0.64) / N;  // of |r|, as low as an exact r allows

    // The shortest reciprocal that keeps r within the limit.
    static constexpr T reciprocal(int j) {
        const double low = std::bit_cast<T>(FIRST + (Bits(j) << SHIFT));
        const double high = std::bit_cast<T>(FIRST + (Bits(j + 1) << SHIFT));
        for (double unit = 1;; unit /= 2) {
            const double c = static_cast<int>(2 / (low + high) / unit + 0.5) * unit;
            if (low * c > 1 - LIMIT && high * c < 1 + LIMIT) return T(c);
        }
    }
    static constexpr auto TABLE = table<T, N>(reciprocal);
};

// A positive normal number x taken apart.
template <class V> struct Reduced {
    using R = Reciprocals<typename V::element>;
    static constexpr auto FRACTION_MASK = (typename R::Bits(1) << R::FRACTION) - 1;

    typename V::integer offset = 0, index = 0;
    V e, c, r;

    explicit Reduced(V x) : offset(bits(x) - R::FIRST), index(offset >> R::SHIFT) {
        e = to_floating(offset >> R::FRACTION);
        c = lookup(R::TABLE, index);
        r = fms(from_bits((offset & FRACTION_MASK) + R::FIRST), c, V(1));
    }
    // What r gains when x gains `more`, for x below a quarter of the largest number.
    V gain(V more) const { return more * from_bits(bits(c) - (offset & ~FRACTION_MASK)); }
};

}  // namespace juv
