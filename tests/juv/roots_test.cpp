// Roots and fixed powers: accuracy over the whole range, special values and statuses.
#include <gtest/gtest.h>

#include <cfenv>

#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

constexpr double INF = INFINITY, MAX = std::numeric_limits<double>::max(), TINY = 4.9406564584124654e-324;
constexpr float MAXF = std::numeric_limits<float>::max(), TINYF = 1.40129846e-45f;

int inverse_cbrt(mpfr_t r, mpfr_t x, mpfr_rnd_t round) {
    mpfr_cbrt(r, x, round);
    return mpfr_ui_div(r, 1, r, round);
}
int two_thirds(mpfr_t r, mpfr_t x, mpfr_rnd_t round) {
    mpfr_cbrt(r, x, round);
    return mpfr_sqr(r, r, round);
}
int three_halves(mpfr_t r, mpfr_t x, mpfr_rnd_t round) {
    mpfr_sqrt(r, x, round);
    return mpfr_mul(r, r, x, round);
}

TEST(Roots, Accuracy) {
    CHECK_DOUBLE(Sqrt, mpfr_sqrt, {{0, MAX}});
    CHECK_DOUBLE(InvSqrt, mpfr_rec_sqrt, {{TINY, MAX}}, {{1, 4}});
    CHECK_DOUBLE(Cbrt, mpfr_cbrt, {{-MAX, MAX}}, {{1, 8}});
    CHECK_DOUBLE(InvCbrt, inverse_cbrt, {{-MAX, -TINY}}, {{1, 8}});
    CHECK_DOUBLE(Pow2o3, two_thirds, {{-MAX, MAX}}, {{1, 8}});
    CHECK_DOUBLE(Pow3o2, three_halves, {{0, MAX}}, {{1, 4}});
    CHECK_DOUBLE(Hypot, mpfr_hypot, {{-MAX, MAX}, {-MAX, MAX}}, {{1, 2}, {1, 2}}, {{1, 2}, {-1e-4, 1e-4}});
    CHECK_SINGLE(Sqrt, mpfr_sqrt, {{0, MAXF}});
    CHECK_SINGLE(InvSqrt, mpfr_rec_sqrt, {{TINYF, MAXF}}, {{1, 4}});
    CHECK_SINGLE(Cbrt, mpfr_cbrt, {{-MAXF, MAXF}}, {{1, 8}});
    CHECK_SINGLE(InvCbrt, inverse_cbrt, {{-MAXF, -TINYF}}, {{1, 8}});
    CHECK_SINGLE(Pow2o3, two_thirds, {{-MAXF, MAXF}}, {{1, 8}});
    CHECK_SINGLE(Pow3o2, three_halves, {{0, MAXF}}, {{1, 4}});
    CHECK_SINGLE(Hypot, mpfr_hypot, {{-MAXF, MAXF}, {-MAXF, MAXF}}, {{1, 2}, {1, 2}}, {{1, 2}, {-0.01, 0.01}});
}

}  // namespace
