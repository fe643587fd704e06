// Polynomials and tables that the compiler computes.
#include "juv/math/fit.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "juv/roots/inverse_root.hpp"

namespace {

using juv::quad, juv::fit, juv::TIMES_X;

constexpr auto exponential = [](quad x) {
    return juv::series(x, [](int i) {
        quad c = 1;
        for (int n = 2; n <= i; ++n) c /= n;
        return c;
    });
};

// The largest |x f(x) - x p(x)| between the limits.
template <std::size_t N> double worst(const std::array<quad, N>& p, double low, double high) {
    double most = 0;
    for (int i = 0; i <= 2000; ++i) {
        const quad x = low + (high - low) * i / 2000;
        quad sum = 0;
        for (std::size_t k = N; k-- > 0;) sum = sum * x + p[k];
        most = std::max(most, std::abs(double(x * (exponential(x) - sum))));
    }
    return most;
}

TEST(Fit, TimesXMakesTheWorstErrorSmaller) {
    constexpr auto FROM_0 = fit<quad, 5>(0, 0.1, exponential),
                   FROM_0_TIMES_X = fit<quad, 5, TIMES_X>(0, 0.1, exponential);
    EXPECT_LT(worst(FROM_0_TIMES_X, 0, 0.1) * 3.5, worst(FROM_0, 0, 0.1));
    constexpr auto EVEN = fit<quad, 6>(-0.1, 0.1, exponential),
                   EVEN_TIMES_X = fit<quad, 6, TIMES_X>(-0.1, 0.1, exponential);
    EXPECT_LT(worst(EVEN_TIMES_X, -0.1, 0.1) * 1.8, worst(EVEN, -0.1, 0.1));
}

// e^(x/16), 0 <= x < 1, in 256 pieces
constexpr auto piece = [](int i) {
    const quad start = quad(i) / 256;
    return fit<float, 3>(0, 1.0 / 256, [=](quad d) { return exponential((start + d) / 16); });
};
TEST(Fit, Pieces) {
    constexpr auto& C = juv::PIECES<piece, 256>;
    static_assert(C.size() == 3);
    for (int i = 0; i < 256; ++i) {
        const float d = 1.0f / 512, y = (C[2][i] * d + C[1][i]) * d + C[0][i];
        EXPECT_NEAR(y, std::exp((i + 0.5) / 4096), 2e-7) << i;
    }
}

TEST(Fit, TangentRatio) {
    for (double r : {0.01, 1.0, 1.7, 1.8, 10.9})
        EXPECT_NEAR(double(juv::tangent_ratio(quad(r) * r)) * r / std::tanh(r), 1, 1e-15) << r;
    for (double r : {0.01, 1.0, 1.55})
        EXPECT_NEAR(double(juv::tangent_ratio(-quad(r) * r)) * r / std::tan(r), 1, 1e-14) << r;
}

template <class V> void check_guess() {
    using T = typename V::element;
    for (double x = 1e-30; x < 1e30; x *= 1.01) {
        T r[V::size], half[V::size];
        juv::guess_inverse(V(T(x))).store(r);
        juv::guess_inverse<1>(V(T(x))).store(half);
        ASSERT_NEAR(r[0] * x, 1, 0.12);
        ASSERT_EQ(half[0], r[0] / 2);
    }
}
TEST(Guess, Inverse) {
    check_guess<juv::vd>();
    check_guess<juv::vf>();
}

}  // namespace
