// Exponentials, logarithms and powers: accuracy over the whole range, special values and what they report.
#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

constexpr double INF = INFINITY, MAX = std::numeric_limits<double>::max(), SUBNORMAL = 0x1p-1074;
constexpr float INFF = INFINITY, MAXF = std::numeric_limits<float>::max(), SUBNORMALF = 0x1p-149f;

TEST(ExpLog, Accuracy) {
    CHECK_DOUBLE(Exp, mpfr_exp, {{-708, 709}}, {{-1, 1}});
    CHECK_SINGLE(Exp, mpfr_exp, {{-87, 88}}, {{-1, 1}});
    CHECK_DOUBLE(Expm1, mpfr_expm1, {{-745, 709}}, {{-1, 1}});
    CHECK_SINGLE(Expm1, mpfr_expm1, {{-100, 88}}, {{-1, 1}});
    CHECK_DOUBLE(Ln, mpfr_log, {{SUBNORMAL, MAX}}, {{0.5, 2}}, {{0.99, 1.01}});
    CHECK_SINGLE(Ln, mpfr_log, {{SUBNORMALF, MAXF}}, {{0.5, 2}}, {{0.99, 1.01}});
    CHECK_DOUBLE(Log10, mpfr_log10, {{SUBNORMAL, MAX}}, {{0.5, 2}}, {{0.99, 1.01}});
    CHECK_SINGLE(Log10, mpfr_log10, {{SUBNORMALF, MAXF}}, {{0.5, 2}}, {{0.99, 1.01}});
    CHECK_DOUBLE(Log1p, mpfr_log1p, {{-0.9999999999999999, MAX}}, {{-0.5, 1}}, {{-1e-3, 1e-3}});
    CHECK_SINGLE(Log1p, mpfr_log1p, {{-0.9999999, MAXF}}, {{-0.5, 1}}, {{-1e-3, 1e-3}});
    CHECK_DOUBLE(Pow, mpfr_pow, {{SUBNORMAL, 1e5}, {-50, 50}}, {{0.5, 2}, {-1000, 1000}},
                 {{0.999, 1.001}, {-5e5, 5e5}});
    CHECK_SINGLE(Pow, mpfr_pow, {{SUBNORMALF, 1e5}, {-5, 5}}, {{0.5, 2}, {-120, 120}}, {{0.999, 1.001}, {-7e4, 7e4}});
}

}  // namespace
