// Exponentials, logarithms and powers: accuracy over the whole range, special values and what they report.
#include <immintrin.h>

#include <cerrno>
#include <cstdint>

#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;

TEST(ExpLog, Exponentials) {
    CHECK_DOUBLE(Exp, mpfr_exp, {{-708, 709}}, {{-1, 1}});
    CHECK_SINGLE(Exp, mpfr_exp, {{-87, 88}}, {{-1, 1}});
    CHECK_DOUBLE(Expm1, mpfr_expm1, {{-745, 709}}, {{-1, 1}});
    CHECK_SINGLE(Expm1, mpfr_expm1, {{-100, 88}}, {{-1, 1}});
}

// Near the ends of the range, where results lose digits. The fastest kind of single precision takes them for 0.
TEST(ExpLog, ExtremeExponentials) {
    CHECK_DOUBLE(Exp, mpfr_exp, {{-745.1, -707}}, {{707, 709.78}});
    accuracy::check<float>("sExp", std::array{_juvsExp, _juvsExp_21, _juvsExp_21}, mpfr_exp,
                           {{{-103.9, -86}}, {{86, 88.72}}});
    CHECK_DOUBLE(Expm1, mpfr_expm1, {{707, 709.78}});
    CHECK_SINGLE(Expm1, mpfr_expm1, {{86, 88.72}});
}

TEST(ExpLog, Logarithms) {
    CHECK_DOUBLE(Ln, mpfr_log, {{SUBNORMAL, MAX}}, {{0.5, 2}}, {{0.99, 1.01}});
    CHECK_SINGLE(Ln, mpfr_log, {{SUBNORMALF, MAXF}}, {{0.5, 2}}, {{0.99, 1.01}});
    CHECK_DOUBLE(Log10, mpfr_log10, {{SUBNORMAL, MAX}}, {{0.5, 2}}, {{0.99, 1.01}});
    CHECK_SINGLE(Log10, mpfr_log10, {{SUBNORMALF, MAXF}}, {{0.5, 2}}, {{0.99, 1.01}});
    CHECK_DOUBLE(Log1p, mpfr_log1p, {{-0.9999999999999999, MAX}}, {{-0.5, 1}}, {{-1e-3, 1e-3}});
    CHECK_SINGLE(Log1p, mpfr_log1p, {{-0.9999999, MAXF}}, {{-0.5, 1}}, {{-1e-3, 1e-3}});
}

// Close to 1 a base takes a huge exponent, which multiplies the logarithm's error. At 1 + 1/32, where a table passes on
// to its next number, most of a small logarithm comes from the series.
TEST(ExpLog, Powers) {
    CHECK_DOUBLE(Pow, mpfr_pow, {{SUBNORMAL, 1e5}, {-50, 50}}, {{0.5, 2}, {-1000, 1000}}, {{0.999, 1.001}, {-5e5, 5e5}},
                 {{1.031, 1.0315}, {2.2e4, 2.28e4}}, {{2, 2.1}, {-1074, -950}}, {{0, 3}, {-1e4, 1e4}});
    CHECK_SINGLE(Pow, mpfr_pow, {{SUBNORMALF, 1e5}, {-5, 5}}, {{0.5, 2}, {-120, 120}}, {{0.999, 1.001}, {-7e4, 7e4}},
                 {{2, 2.1}, {-149, -115}}, {{0, 3}, {-1e3, 1e3}});
}

TEST(ExpLog, SpecialExponentials) {
    const double last = 0x1.62e42fefa39efp+9, lowest_normal = -0x1.6232bdd7abcd2p+9;  // of the arguments
    check_special("vdExp", std::vector{_juvdExp, _juvdExp_50, _juvdExp_26},
                  Rows{{{0}, 1, 0},
                       {{SUBNORMAL}, 1, 0},
                       {{INF}, INF, 0},
                       {{-INF}, 0, 0},
                       {{NAN}, NAN, 0},
                       {{last}, 0x1.fffffffffff2ap+1023, 0},
                       {{std::nextafter(last, INF)}, INF, 3},
                       {{lowest_normal}, 2.2250738585072626e-308, 0},
                       {{-740}, 4.2e-322, 4},
                       {{-1000}, 0, 4}});
    check_special("vsExp", std::vector{_juvsExp, _juvsExp_21},
                  RowsF{{{0}, 1, 0},
                        {{88.8f}, INFF, 3},
                        {{-90}, 8.194012624e-40f, 4},
                        {{-104}, 0, 4},
                        {{INFF}, INFF, 0},
                        {{-INFF}, 0, 0}});
    // The fastest single-precision kernel reports nothing and has no subnormal results.
    check_special(
        "vsExp", std::vector{_juvsExp_11},
        RowsF{{{0}, 1, 0}, {{89}, INFF, 0}, {{-88}, 0, 0}, {{INFF}, INFF, 0}, {{-INFF}, 0, 0}, {{NAN}, NAN, 0}});
    check_special("vdExpm1", std::vector{_juvdExpm1, _juvdExpm1_50, _juvdExpm1_26},
                  Rows{{{0}, 0, 0},
                       {{-0.0}, -0.0, 0},
                       {{-SUBNORMAL}, -SUBNORMAL, 0},
                       {{-INF}, -1, 0},
                       {{-1e300}, -1, 0},
                       {{INF}, INF, 0},
                       {{710}, INF, 3},
                       {{NAN}, NAN, 0}});
    check_special("vsExpm1", std::vector{_juvsExpm1, _juvsExpm1_21, _juvsExpm1_11},
                  RowsF{{{-0.0f}, -0.0f, 0}, {{-INFF}, -1, 0}, {{89}, INFF, 3}, {{INFF}, INFF, 0}});
}

TEST(ExpLog, SpecialLogarithms) {
    const Rows rows = {{{1}, 0, 0},      {{0}, -INF, 2},  {{-0.0}, -INF, 2}, {{-1}, NAN, 1}, {{-SUBNORMAL}, NAN, 1},
                       {{-INF}, NAN, 1}, {{INF}, INF, 0}, {{NAN}, NAN, 0}};
    check_special("vdLn", std::vector{_juvdLn, _juvdLn_50, _juvdLn_26}, rows);
    check_special("vdLog10", std::vector{_juvdLog10, _juvdLog10_50, _juvdLog10_26}, rows);
    const RowsF single = {{{1}, 0, 0}, {{0}, -INFF, 2}, {{-1}, NAN, 1}, {{INFF}, INFF, 0}};
    check_special("vsLn", std::vector{_juvsLn, _juvsLn_21}, single);
    check_special("vsLog10", std::vector{_juvsLog10, _juvsLog10_21, _juvsLog10_11}, single);
    // The fastest single-precision kernel leaves zeros unreported.
    check_special("vsLn", std::vector{_juvsLn_11}, RowsF{{{0}, -INFF, 0}, {{-1}, NAN, 1}, {{INFF}, INFF, 0}});
    check_special("vdLog1p", std::vector{_juvdLog1p, _juvdLog1p_50, _juvdLog1p_26},
                  Rows{{{-0.0}, -0.0, 0},
                       {{SUBNORMAL}, SUBNORMAL, 0},
                       {{0x1p-60}, 0x1p-60, 0},
                       {{-1}, -INF, 2},
                       {{-1.0000000000000002}, NAN, 1},
                       {{-INF}, NAN, 1},
                       {{INF}, INF, 0},
                       {{NAN}, NAN, 0}});
    check_special("vsLog1p", std::vector{_juvsLog1p, _juvsLog1p_21, _juvsLog1p_11},
                  RowsF{{{-1}, -INFF, 2}, {{-2}, NAN, 1}, {{INFF}, INFF, 0}});
}

// Some elements go through the standard library, which has an errno of its own mind.
TEST(ExpLog, ErrnoIsLeftAloneUnlessAskedFor) {
    const std::uint32_t mode = _juvSetMode(JUV_ERRMODE_IGNORE);
    const double x[] = {-1, 0, 1e308}, y = 1e308;
    double r[3];
    errno = 77;
    _juvdLn(3, x, r);
    _juvdExp(3, x, r);
    _juvdPow(1, &y, &y, r);
    EXPECT_EQ(errno, 77);
    _juvSetMode(mode);
}

TEST(ExpLog, FlushedSubnormals) {
    _juvSetMode(JUV_FLUSH_DENORMALS_ON);
    check_special("vdLn", std::vector{_juvdLn, _juvdLn_26}, Rows{{{SUBNORMAL}, -INF, 2}, {{-SUBNORMAL}, -INF, 2}});
    check_special("vdExp", std::vector{_juvdExp}, Rows{{{-740}, 0, 4}});
    check_special("vdPow", std::vector{_juvdPow}, Rows{{{SUBNORMAL, -1}, INF, 1}, {{NAN, SUBNORMAL}, 1, 0}});
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

// What every power of special numbers is. `b` takes a place in a row where the exponent is the same for all elements.
const Rows POWERS = {{{1, NAN}, 1, 0},           {{NAN, -0.0}, 1, 0},
                     {{NAN, 2.5}, NAN, 0},       {{3, NAN}, NAN, 0},
                     {{0, -2.5}, INF, 1},        {{-0.0, -5}, -INF, 1},
                     {{0, -INF}, INF, 1},        {{-0.0, 5}, -0.0, 0},
                     {{-0.0, 2.5}, 0, 0},        {{-1, INF}, 1, 0},
                     {{-1, 5}, -1, 0},           {{-1, 0x1p53}, 1, 0},
                     {{-8, 1 / 7.0}, NAN, 1},    {{-2, 5}, -32, 0},
                     {{0.5, INF}, 0, 0},         {{0.5, -INF}, INF, 0},
                     {{-3, -INF}, 0, 0},         {{-INF, 5}, -INF, 0},
                     {{-INF, -5}, -0.0, 0},      {{-INF, 2.5}, INF, 0},
                     {{2, 1024}, INF, 0},        {{-2, 1025}, -INF, 0},
                     {{2, -1074}, SUBNORMAL, 0}, {{-2, -1101}, -0.0, 0},
                     {{2, 1e-20}, 1, 0},         {{SUBNORMAL, 0.25}, 0x1.6a09e667f3bcdp-269, 0}};

TEST(ExpLog, SpecialPowers) {
    check_special("vdPow", std::vector{_juvdPow, _juvdPow_50, _juvdPow_26}, POWERS);
    check_special("vsPow", std::vector{_juvsPow, _juvsPow_21, _juvsPow_11},
                  RowsF{{{1, NAN}, 1, 0}, {{-0.0f, -5}, -INFF, 1}, {{-2, 0.5f}, NAN, 1}, {{2, 128}, INFF, 0}});
    for (const auto& row : POWERS) {
        for (auto f : {_juvdPowx, _juvdPowx_50, _juvdPowx_26}) {
            double r;
            _juvClearErrStatus();
            f(1, &row.arguments[0], row.arguments[1], &r);
            EXPECT_TRUE(same(r, row.result)) << testing::PrintToString(row.arguments) << " gives " << r;
            EXPECT_EQ(_juvGetErrStatus(), row.status) << testing::PrintToString(row.arguments);
        }
    }
    _juvClearErrStatus();
}

// One exponent for negative and positive bases: the same as Pow, which takes another way.
TEST(ExpLog, WholeExponentsOfMixedBases) {
    std::vector<double> a(100), b(100), r(100);
    for (double exponent : {5.0, -7.0, 12.0, 0x1p53, 0x1p53 - 1, 2.5}) {
        for (int i = 0; i < 100; ++i) a[i] = (i % 3 - 1) * (1 + 3e-14 * i), b[i] = exponent;
        a[7] = -SUBNORMAL;
        _juvdPow(100, a.data(), b.data(), r.data());
        _juvdPowx(100, a.data(), exponent, b.data());
        for (int i = 0; i < 100; ++i) EXPECT_TRUE(same(b[i], r[i])) << a[i] << "^" << exponent;
    }
    _juvClearErrStatus();
}

// The exponent counts as any argument does: no flag that it raises is left behind.
TEST(ExpLog, ASubnormalExponentLeavesNoFlag) {
    const unsigned callers = _mm_getcsr();
    const double a = 3;
    double r;
    _mm_setcsr((callers & ~_MM_EXCEPT_MASK) | _MM_ROUND_TOWARD_ZERO);
    const unsigned before = _mm_getcsr();
    _juvdPowx(1, &a, SUBNORMAL, &r);
    const unsigned after = _mm_getcsr();
    _mm_setcsr(callers);
    EXPECT_EQ(after, before);
    EXPECT_EQ(r, 1);
}

// Some exponents are served by the function they stand for, which reports under its own name.
TEST(ExpLog, ExponentsWithFunctionsOfTheirOwn) {
    auto powx = [](auto f, double a, double b) {
        double r;
        f(1, &a, b, &r);
        return r;
    };
    EXPECT_EQ(powx(_juvdPowx_26, -8, 1 / 3.0), -2);  // the cube root
    EXPECT_TRUE(std::isnan(powx(_juvdPowx, -8, 1 / 3.0)));
    EXPECT_EQ(powx(_juvdPowx_26, -8, 2 / 3.0), 4);
    EXPECT_TRUE(std::signbit(powx(_juvdPowx, -0.0, 0.5)));
    for (auto f : {_juvdPowx, _juvdPowx_50, _juvdPowx_26}) {
        for (int b = -4; b <= 4; ++b) EXPECT_EQ(powx(f, -2, b), std::ldexp(b % 2 ? -1 : 1, b)) << b;
        EXPECT_EQ(powx(f, 4, 1.5), 8);
        EXPECT_EQ(powx(f, 1e200, 2), INF);
    }
    check_special("vdInv",
                  std::vector{+[](std::int32_t n, const double* a, double* r) { _juvdPowx(n, a, -1, r); },
                              +[](std::int32_t n, const double* a, double* r) { _juvdPowx_50(n, a, -3, r); }},
                  Rows{{{-0.0}, -INF, 2}});
    check_special("vdInvSqrt",
                  std::vector{+[](std::int32_t n, const double* a, double* r) { _juvdPowx(n, a, -0.5, r); }},
                  Rows{{{-4}, NAN, 1}, {{0}, INF, 2}});
}

}  // namespace
