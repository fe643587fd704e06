// The gamma function and its logarithm: accuracy over the whole range, special values and what they report.
#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;

constexpr auto ln_gamma = [](mpfr_ptr r, mpfr_srcptr x, mpfr_rnd_t rounding) {
    int sign;
    return mpfr_lgamma(r, &sign, x, rounding);
};

// From -4 to -2 there are zeros of ln |gamma| that are no numbers of either type: arguments around them.
TEST(Gamma, Logarithm) {
    CHECK_DOUBLE(LGamma, ln_gamma, {{SUBNORMAL, 2.55e305}}, {{0.1, 3}}, {{1 - 1e-6, 1 + 1e-6}}, {{2 - 1e-6, 2 + 1e-6}},
                 {{3, 130}}, {{-10, -1e-300}}, {{-200, -2}}, {{-2.4571, -2.457}}, {{-3.9553, -3.9552}});
    CHECK_SINGLE(LGamma, ln_gamma, {{1e-45, 4e36}}, {{0.1, 3}}, {{0.999, 1.001}}, {{1.999, 2.001}}, {{3, 130}},
                 {{-10, -1e-37}}, {{-200, -2}}, {{-2.4571, -2.457}}, {{-3.9553, -3.9552}});
}

TEST(Gamma, Itself) {
    const double unkind = -0x1.367e7fa808242p+6;  // where the errors of all steps add up
    CHECK_DOUBLE(TGamma, mpfr_gamma, {{1e-307, 171.6}}, {{0.1, 3}}, {{100, 171.6}}, {{-10, -1e-300}}, {{-184, -10}},
                 {{0x1p-1023, 0x1p-1020}}, {{unkind, unkind}});
    CHECK_SINGLE(TGamma, mpfr_gamma, {{1e-37, 35}}, {{0.1, 3}}, {{20, 35}}, {{-10, -1e-37}}, {{-42, -10}});
}

TEST(Gamma, SpecialLogarithms) {
    const double last = 2.5599833278516383e305;
    check_special("vdLGamma", std::vector{_juvdLGamma, _juvdLGamma_50, _juvdLGamma_26},
                  Rows{{{1}, 0, 0},
                       {{2}, 0, 0},
                       {{0}, INF, 2},
                       {{-0.0}, INF, 2},
                       {{-3}, INF, 2},
                       {{-1e300}, INF, 2},
                       {{SUBNORMAL}, 744.4400719213812, 0},
                       {{-SUBNORMAL}, 744.4400719213812, 0},
                       {{last}, 1.7976931348623157e308, 0},
                       {{std::nextafter(last, INF)}, INF, 3},
                       {{INF}, INF, 0},
                       {{-INF}, INF, 0},
                       {{NAN}, NAN, 0}});
    check_special("vsLGamma", std::vector{_juvsLGamma, _juvsLGamma_21, _juvsLGamma_11},
                  RowsF{{{1}, 0, 0},
                        {{2}, 0, 0},
                        {{-0.0f}, INFF, 2},
                        {{-3}, INFF, 2},
                        {{4.085003425410169e+36f}, INFF, 3},
                        {{-INFF}, INFF, 0},
                        {{NAN}, NAN, 0}});
}

TEST(Gamma, SpecialValues) {
    check_special("vdTGamma", std::vector{_juvdTGamma, _juvdTGamma_50, _juvdTGamma_26},
                  Rows{{{0}, INF, 2},
                       {{-0.0}, -INF, 2},
                       {{0x1p-1024}, INF, 3},
                       {{-0x1p-1024}, -INF, 3},
                       {{-1}, NAN, 1},
                       {{-1e300}, NAN, 1},
                       {{-INF}, NAN, 1},
                       {{171.62437695630274}, INF, 3},
                       {{1000}, INF, 3},
                       {{-185.5}, 0, 0},
                       {{-186.5}, -0.0, 0},
                       {{INF}, INF, 0},
                       {{NAN}, NAN, 0}});
    check_special("vsTGamma", std::vector{_juvsTGamma, _juvsTGamma_21, _juvsTGamma_11},
                  RowsF{{{0}, INFF, 2},
                        {{-0x1p-128f}, -INFF, 3},
                        {{-43}, NAN, 1},
                        {{-INFF}, NAN, 1},
                        {{35.04010009765625f}, INFF, 3},
                        {{1e30f}, INFF, 3},
                        {{-43.5f}, 0, 4},
                        {{-44.5f}, -0.0f, 4},
                        {{-42.5f}, -0.0f, 0},
                        {{INFF}, INFF, 0}});
    for (double factorial = 1, n = 1; n < 20; factorial *= n++) {
        double r;
        _juvdTGamma(1, &n, &r);
        EXPECT_NEAR(r / factorial, 1, 2e-16) << n;
    }
}

// Programs that stop at overflows may go on where there is none.
TEST(Gamma, OrdinaryArgumentsRaiseNoFlags) {
    std::vector<double> x, r(1700);
    for (int i = 1; i <= 1700; ++i) x.push_back(i * 0.1);
    for (auto f : {_juvdTGamma, _juvdTGamma_50, _juvdTGamma_26, _juvdLGamma, _juvdLGamma_50, _juvdLGamma_26}) {
        std::feclearexcept(FE_ALL_EXCEPT);
        f(1700, x.data(), r.data());
        EXPECT_FALSE(std::fetestexcept(FE_OVERFLOW | FE_DIVBYZERO | FE_INVALID));
    }
}

// Flushing makes a subnormal argument a zero; subnormal results in double precision stay.
TEST(Gamma, FlushedSubnormals) {
    _juvSetMode(JUV_FLUSH_DENORMALS_ON);
    check_special("vdTGamma", std::vector{_juvdTGamma}, Rows{{{-SUBNORMAL}, -INF, 2}});
    check_special("vdLGamma", std::vector{_juvdLGamma}, Rows{{{SUBNORMAL}, INF, 2}});
    const double x = -171.5;
    double r;
    _juvdTGamma(1, &x, &r);
    EXPECT_NEAR(r / 1.9316265431712e-310, 1, 1e-9);
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

}  // namespace
