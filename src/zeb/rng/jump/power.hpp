// Powers by repeated squaring.
#pragma once
#include <cstdint>

namespace zeb {

// The product of e factors `base`; `one` for e = 0.
template <class T, class Multiply> constexpr T power(T base, std::uint64_t e, T one, const Multiply& multiply) {
    T result = one;
    for (; e; e >>= 1) {
        if (e & 1) result = multiply(base, result);
        base = multiply(base, base);
    }
    return result;
}

}  // namespace zeb
