// Tables that the compiler computes from their definitions, in 113-bit arithmetic:
//
//   constexpr auto LN = table<double, 16>([](int j) { return ln_quad(1 + j / quad(16)); });
#pragma once
#include <array>
#include <cstddef>

namespace wex {

using quad = __float128;

// ln x for x between about 1/2 and 2, as 2 artanh((x - 1) / (x + 1)).
constexpr quad ln_quad(quad x) {
    quad t = (x - 1) / (x + 1), power = t, sum = 0;
    for (int k = 1; k < 80; k += 2) {
        sum += power / k;
        power *= t * t;
    }
    return 2 * sum;
}

template <class T, std::size_t N, class F> constexpr std::array<T, N> table(F f) {
    std::array<T, N> t{};
    for (std::size_t j = 0; j < N; ++j) t[j] = T(f(int(j)));
    return t;
}

}  // namespace wex
