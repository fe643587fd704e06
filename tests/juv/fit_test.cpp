// Polynomials and tables that the compiler computes, and guesses of inverses that they improve.
#include "juv/math/fit.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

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

template <class V> void check_guesses() {
    using T = typename V::element;
    for (double number = 1e-30; number < 1e30; number *= 1.001) {
        const T x = T(number);
        const double r = first(juv::guess_inverse(V(x))), below = first(juv::guess_inverse<0, true>(V(x))),
                     root = std::sqrt(double(x));
        ASSERT_NEAR(r * x, 1, 0.051);
        ASSERT_EQ(first(juv::guess_inverse<1>(V(x))), r / 2);
        ASSERT_NEAR(below * x, 0.955, 0.045);
        ASSERT_NEAR(first(juv::guess_inverse_root(V(x))) * root, 1, 0.035);
        ASSERT_NEAR(first(juv::approximate_inverse_root<3>(V(x))) * root, 1, 0x1p-15);
        ASSERT_NEAR(first(juv::approximate_inverse_root<4>(V(x))) * root, 1,
                    0x1p-20 + std::numeric_limits<T>::epsilon());
    }
    // Where it is largest
    EXPECT_LE(first(juv::guess_inverse<0, true>(V(std::numbers::sqrt2_v<T>))) * std::numbers::sqrt2_v<T>, 1);
}
TEST(Guess, InversesAndRoots) {
    check_guesses<juv::vd>();
    check_guesses<juv::vf>();
    for (double x = 1; x < 4; x *= 1.001)
        ASSERT_NEAR(first(juv::approximate_inverse_root<6>(juv::vd(x))) * std::sqrt(x), 1, 0x1p-30);
}

}  // namespace
