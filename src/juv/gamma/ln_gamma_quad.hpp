// ln gamma(x) in 113-bit arithmetic, for the compiler to compute tables from: Stirling's series far out, and back by
// gamma(x + 1) = x gamma(x).
#pragma once
#include "juv/explog/exponential.hpp"

namespace juv {

// ln gamma(y) = (y - 1/2) ln y - y + a constant + the sum of STIRLING[i] / y^(2i + 1)
inline constexpr quad STIRLING[] = {quad(1) / 12,   quad(-1) / 360,      quad(1) / 1260, quad(-1) / 1680,
                                    quad(1) / 1188, quad(-691) / 360360, quad(1) / 156};

constexpr quad stirling_quad(quad y) {  // without the constant, for y from 64 on
    quad sum = 0;
    for (int i = 6; i >= 0; --i) sum = sum / (y * y) + STIRLING[i];
    return (y - 0.5) * ln_of_any_quad(y) - y + sum / y;
}
constexpr quad ln_gamma_quad(quad x) {
    constexpr quad OF_65 = stirling_quad(65);
    quad product = 1;  // gamma(x + 64) / gamma(65) / gamma(x)
    for (int k = 0; k < 64; ++k) product *= (x + k) / (k + 1);
    return stirling_quad(x + 64) - OF_65 - ln_of_any_quad(product);
}

// The constant of Stirling's series, ln(2 pi) / 2.
inline constexpr quad STIRLING_CONSTANT = ln_gamma_quad(64) - stirling_quad(64);

}  // namespace juv
