// The error functions in 113-bit arithmetic, for tables that the compiler computes.
#pragma once
#include "juv/explog/exponential.hpp"

namespace juv {

inline constexpr quad SQRT_2 = sqrt_quad(2), SQRT_PI = sqrt_quad(PI);

constexpr quad exp_quad(quad x) {
    const int k = int(x / LN2 + (x < 0 ? -0.5 : 0.5));
    const quad r = x - k * LN2;
    quad term = 1, sum = 1, power = 1, base = k < 0 ? 0.5 : 2;
    for (int n = 1; n < 30; ++n) sum += term *= r / n;
    for (int n = k < 0 ? -k : k; n; n /= 2, base *= base) power *= n & 1 ? base : 1;
    return sum * power;
}

// e^(x^2) erf(x), x >= 0, as a series without cancellation...
constexpr quad scaled_erf(quad x) {
    quad term = x, sum = x;
    for (int n = 1; term * term > sum * sum * 1e-70q; ++n) sum += term *= 2 * x * x / (2 * n + 1);
    return sum * 2 / SQRT_PI;
}
// ...and e^(x^2) erfc(x), as a continued fraction where the difference from e^(x^2) would cancel.
constexpr quad scaled_erfc(quad x) {
    if (x < 2.5) return exp_quad(x * x) - scaled_erf(x);
    quad tail = x;
    for (int n = int(20 + 900 / (x * x)); n > 0; --n) tail = x + quad(n) / 2 / tail;
    return 1 / (tail * SQRT_PI);
}

// The y >= 0 with erfc(y) = p e^-l: a good guess (Winitzki 2008), and four of Halley's steps, which each triple the
// digits.
constexpr quad inverse_erfc(quad p, quad l = 0) {
    if (p == 1 && l == 0) return 0;
    // w = -ln(1 - erf(y)^2), and 4.3307 is 2 / (0.147 pi).
    const quad w = l - ln_of_any_quad(p * (l == 0 ? 2 - p : 2)), t = 4.3307 - w / 2;
    quad y = sqrt_quad(sqrt_quad(t * t + w / 0.147) - t);
    for (int i = 0; i < 4; ++i) {
        const quad step = (scaled_erfc(y) - p * exp_quad(y * y - l)) * SQRT_PI / 2;
        y += step / (1 - y * step);
    }
    return y;
}

}  // namespace juv
