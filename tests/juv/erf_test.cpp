// Error functions, the normal distribution and their inverses: accuracy over the whole range, special values and what
// they report.
#include <cstdint>

#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;

using Entry = void(std::int32_t, const double*, double*);

// Owns an MPFR number with 130 bits, well above the 53 of a double. Copying is forbidden because
// both copies would clear the same memory.
struct Number {
    mpfr_t value;
    Number() { mpfr_init2(value, 130); }
    ~Number() { mpfr_clear(value); }
    Number(const Number&) = delete;
    Number& operator=(const Number&) = delete;
    operator mpfr_ptr() { return value; }
};

// MPFR's function, but far out, where that takes long, the continued fraction
//     e^(-x^2) / sqrt(pi) / (x + (1/2) / (x + (2/2) / (x + (3/2) / ...)))
int erfc(mpfr_ptr result, mpfr_srcptr x, mpfr_rnd_t) {
    const double size = mpfr_get_d(x, MPFR_RNDN);
    // Negative arguments end here too, since size keeps the sign of x. The fraction below is thus
    // used only from 4 on.
    if (size < 4) return mpfr_erfc(result, x, MPFR_RNDN);
    // Kept for each thread, so that the many calls don't allocate anew.
    thread_local Number tail, power;
    mpfr_set(tail, x, MPFR_RNDN);
    // The fraction is evaluated from the inside out, starting with x as its innermost tail. It
    // converges more slowly for small x, so 4 takes 40 + 75 = 115 steps and 27 takes 41. The tail
    // never falls below x, so no division meets 0.
    for (int n = int(40 + 1200 / (size * size)); n > 0; --n) {
        mpfr_d_div(tail, n * 0.5, tail, MPFR_RNDN);
        mpfr_add(tail, tail, x, MPFR_RNDN);
    }
    mpfr_sqr(power, x, MPFR_RNDN);
    mpfr_neg(power, power, MPFR_RNDN);
    mpfr_exp(power, power, MPFR_RNDN);
    mpfr_div(power, power, tail, MPFR_RNDN);
    // The tail has been divided out by now, and its variable is free to hold sqrt(pi).
    mpfr_const_pi(tail, MPFR_RNDN);
    mpfr_sqrt(tail, tail, MPFR_RNDN);
    return mpfr_div(result, power, tail, MPFR_RNDN);
}

// Computes erfc(-x / sqrt(2)) / 2. Going through erfc keeps the digits of the left tail: x = -38
// asks for erfc(26.87), a tiny number of its own, where 1 minus something near 1 would leave none.
int normal(mpfr_ptr result, mpfr_srcptr x, mpfr_rnd_t) {
    thread_local Number root;
    mpfr_sqrt_ui(root, 2, MPFR_RNDN);
    mpfr_div(root, x, root, MPFR_RNDN);
    mpfr_neg(root, root, MPFR_RNDN);
    erfc(result, root, MPFR_RNDN);
    return mpfr_div_2ui(result, result, 1, MPFR_RNDN);
}

// The y with f(y) = x by a step of Newton's method, which doubles the digits of the guess and shows if it was wrong.
// The slope of f is a factor times e^(-y^2 / divisor).
template <Entry guess, auto f, int divisor> int inverse(mpfr_ptr y, mpfr_srcptr x, mpfr_rnd_t) {
    thread_local Number slope, step;
    const double argument = mpfr_get_d(x, MPFR_RNDN);
    double start;
    // The guess comes from the double-precision function under test, for the single-precision
    // checks too. It must be finite, so the arguments have to stay off the poles.
    guess(1, &argument, &start);
    mpfr_set_d(y, start, MPFR_RNDN);
    mpfr_sqr(slope, y, MPFR_RNDN);
    mpfr_div_si(slope, slope, -divisor, MPFR_RNDN);
    mpfr_exp(slope, slope, MPFR_RNDN);
    mpfr_const_pi(step, MPFR_RNDN);
    // The factor of the slope is 1 / sqrt(pi / 4) = 2 / sqrt(pi) for erf and erfc, and 1 / sqrt(2
    // * pi) for the normal distribution.
    mpfr_mul_d(step, step, divisor == 1 ? 0.25 : 2, MPFR_RNDN);
    mpfr_sqrt(step, step, MPFR_RNDN);
    mpfr_div(slope, slope, step, MPFR_RNDN);
    // From here on step holds f(y), then the miss f(y) - x, then the correction to y. A guess that
    // is off by a small d gives a correction of about d, so y doesn't inherit the error.
    f(step, y, MPFR_RNDN);
    mpfr_sub(step, step, x, MPFR_RNDN);
    mpfr_div(step, step, slope, MPFR_RNDN);
    // erfc falls, but the slope was computed without its minus sign.
    if (f == erfc) mpfr_neg(step, step, MPFR_RNDN);
    return mpfr_sub(y, y, step, MPFR_RNDN);
}
// Names without commas, because the check macros would split the template arguments at them. The
// divisor is 2 for the normal distribution, whose slope goes with e^(-y^2 / 2).
constexpr auto erf_inv = inverse<_juvdErfInv, mpfr_erf, 1>;
constexpr auto erfc_inv = inverse<_juvdErfcInv, erfc, 1>;
constexpr auto normal_inv = inverse<_juvdCdfNormInv, normal, 2>;

TEST(ErrorFunctions, Erf) {
    // Beyond about 5.9 erf rounds to 1 in double, so the first range covers the whole curve with
    // some of the flat ends.
    CHECK_DOUBLE(Erf, mpfr_erf, {{-6.5, 6.5}}, {{-1, 1}}, {{-SUBNORMAL, 1e300}});
    CHECK_SINGLE(Erf, mpfr_erf, {{-4.2, 4.2}}, {{-1, 1}}, {{-SUBNORMALF, 1e30}});
}
TEST(ErrorFunctions, Erfc) {
    // The last range runs into the subnormal results: erfc(26) is about 6e-296, erfc(27) about
    // 5e-319.
    CHECK_DOUBLE(Erfc, erfc, {{-6.5, 26.5}}, {{-1, 1}}, {{-1, 9}}, {{26, 27}});
    CHECK_SINGLE(Erfc, erfc, {{-4.2, 9.2}}, {{-1, 1}}, {{9, 10}});
}
TEST(ErrorFunctions, CdfNorm) {
    constexpr double WORST = -5.5469651045024131;  // where the errors of all steps add up
    // The last range is a single point, and the one before it crosses into subnormal results.
    CHECK_DOUBLE(CdfNorm, normal, {{-37.5, 9}}, {{-1, 1}}, {{-12, 1}}, {{-38.4, -37}}, {{WORST, WORST}});
    CHECK_SINGLE(CdfNorm, normal, {{-13, 6}}, {{-1, 1}}, {{-14, -12}});
}
TEST(ErrorFunctions, ErfInv) {
    // The ends are the doubles next to -1 and 1. At 1 itself the guess would be infinite, and no
    // Newton step leads back from there.
    CHECK_DOUBLE(ErfInv, erf_inv, {{-0.9999999999999999, 0.9999999999999999}}, {{0.9, 0.9999999999999999}});
    CHECK_SINGLE(ErfInv, erf_inv, {{-0.9999999, 0.9999999}}, {{0.99, 0.9999999}});
}
TEST(ErrorFunctions, ErfcInv) {
    // The result passes through 0 at 1, which the second range surrounds, and the third takes the
    // smallest arguments, where results are near 27.
    CHECK_DOUBLE(ErfcInv, erfc_inv, {{SUBNORMAL, 1.9999999999999998}}, {{0.5, 1.5}}, {{SUBNORMAL, 1e-307}});
    CHECK_SINGLE(ErfcInv, erfc_inv, {{SUBNORMALF, 1.9999999}}, {{0.5, 1.5}}, {{SUBNORMALF, 1e-37}});
}
TEST(ErrorFunctions, CdfNormInv) {
    CHECK_DOUBLE(CdfNormInv, normal_inv, {{SUBNORMAL, 0.9999999999999999}}, {{0.25, 0.75}}, {{SUBNORMAL, 1e-307}});
    CHECK_SINGLE(CdfNormInv, normal_inv, {{SUBNORMALF, 0.9999999}}, {{0.25, 0.75}}, {{SUBNORMALF, 1e-37}});
}

// Results that round to 0 are reported, subnormal ones aren't.
TEST(ErrorFunctions, SpecialValues) {
    check_special("vdErf", std::vector{_juvdErf, _juvdErf_50, _juvdErf_26},
                  Rows{{{0}, 0, 0}, {{-0.0}, -0.0, 0}, {{INF}, 1, 0}, {{-INF}, -1, 0}, {{NAN}, NAN, 0}});
    check_special("vsErf", std::vector{_juvsErf, _juvsErf_21, _juvsErf_11},
                  RowsF{{{-0.0f}, -0.0f, 0}, {{INFF}, 1, 0}, {{-INFF}, -1, 0}, {{NAN}, NAN, 0}});
    // The two arguments near 27.226 are neighbouring doubles, so the border between the least
    // subnormal and a reported 0 is fixed to one step. INF gives 0 without a report because that
    // is the exact limit.
    check_special("vdErfc", std::vector{_juvdErfc, _juvdErfc_50, _juvdErfc_26},
                  Rows{{{-0.0}, 1, 0},
                       {{SUBNORMAL}, 1, 0},
                       {{27.226017111108362}, SUBNORMAL, 0},
                       {{27.226017111108366}, 0, 4},
                       {{1e300}, 0, 4},
                       {{INF}, 0, 0},
                       {{-1e300}, 2, 0},
                       {{-INF}, 2, 0},
                       {{NAN}, NAN, 0}});
    check_special("vsErfc", std::vector{_juvsErfc, _juvsErfc_21, _juvsErfc_11},
                  RowsF{{{0}, 1, 0},
                        {{10.05419445f}, SUBNORMALF, 0},
                        {{10.0541954f}, 0, 4},
                        {{INFF}, 0, 0},
                        {{-INFF}, 2, 0},
                        {{NAN}, NAN, 0}});
    check_special("vdCdfNorm", std::vector{_juvdCdfNorm, _juvdCdfNorm_50, _juvdCdfNorm_26},
                  Rows{{{-0.0}, 0.5, 0},
                       {{SUBNORMAL}, 0.5, 0},
                       {{-38.485408335567335}, SUBNORMAL, 0},
                       {{-38.48540833556734}, 0, 4},
                       {{-INF}, 0, 0},
                       {{INF}, 1, 0},
                       {{NAN}, NAN, 0}});
    check_special("vsCdfNorm", std::vector{_juvsCdfNorm, _juvsCdfNorm_21, _juvsCdfNorm_11},
                  RowsF{{{0}, 0.5, 0},
                        {{-14.170185089f}, SUBNORMALF, 0},
                        {{-14.170186043f}, 0, 4},
                        {{-INFF}, 0, 0},
                        {{INFF}, 1, 0},
                        {{NAN}, NAN, 0}});
}

// Report 1 marks arguments outside the domain, infinite ones included, and 2 the ends of the
// domain, where the result is infinite. NaN passes through with 0.
TEST(ErrorFunctions, SpecialValuesOfInverses) {
    check_special("vdErfInv", std::vector{_juvdErfInv, _juvdErfInv_50, _juvdErfInv_26},
                  Rows{{{-0.0}, -0.0, 0},
                       {{1}, INF, 2},
                       {{-1}, -INF, 2},
                       {{1.0000000000000002}, NAN, 1},
                       {{-INF}, NAN, 1},
                       {{NAN}, NAN, 0}},
                  0.5);
    check_special("vsErfInv", std::vector{_juvsErfInv, _juvsErfInv_21, _juvsErfInv_11},
                  RowsF{{{0}, 0, 0}, {{1}, INFF, 2}, {{-1}, -INFF, 2}, {{-1.5f}, NAN, 1}, {{NAN}, NAN, 0}}, 0.5f);
    // -0.0 counts as the end 0 and gives INF, but the next number below it is outside and gives
    // NaN.
    check_special("vdErfcInv", std::vector{_juvdErfcInv, _juvdErfcInv_50, _juvdErfcInv_26},
                  Rows{{{1}, 0, 0},
                       {{0}, INF, 2},
                       {{-0.0}, INF, 2},
                       {{2}, -INF, 2},
                       {{-SUBNORMAL}, NAN, 1},
                       {{2.0000000000000004}, NAN, 1},
                       {{INF}, NAN, 1},
                       {{NAN}, NAN, 0}});
    check_special("vsErfcInv", std::vector{_juvsErfcInv, _juvsErfcInv_21, _juvsErfcInv_11},
                  RowsF{{{1}, 0, 0}, {{0}, INFF, 2}, {{2}, -INFF, 2}, {{-1}, NAN, 1}, {{NAN}, NAN, 0}});
    // The infinities have the opposite signs of those of erfc's inverse, since the normal
    // distribution rises.
    check_special("vdCdfNormInv", std::vector{_juvdCdfNormInv, _juvdCdfNormInv_50, _juvdCdfNormInv_26},
                  Rows{{{0.5}, 0, 0},
                       {{0}, -INF, 2},
                       {{-0.0}, -INF, 2},
                       {{1}, INF, 2},
                       {{-SUBNORMAL}, NAN, 1},
                       {{1.5}, NAN, 1},
                       {{INF}, NAN, 1},
                       {{NAN}, NAN, 0}},
                  0.5);
    check_special("vsCdfNormInv", std::vector{_juvsCdfNormInv, _juvsCdfNormInv_21, _juvsCdfNormInv_11},
                  RowsF{{{0.5f}, 0, 0}, {{0}, -INFF, 2}, {{1}, INFF, 2}, {{-1}, NAN, 1}, {{NAN}, NAN, 0}}, 0.5f);
}

// A subnormal result becomes 0 without a report, as for erfc(27), while erfc(28) is too small even
// for a subnormal and reports 4. Subnormal arguments count as 0, so -SUBNORMAL is now a pole and
// no longer outside the domain.
TEST(ErrorFunctions, FlushedSubnormals) {
    _juvSetMode(JUV_FLUSH_DENORMALS_ON);
    check_special("vdErfc", std::vector{_juvdErfc, _juvdErfc_26}, Rows{{{27}, 0, 0}, {{28}, 0, 4}});
    check_special("vdCdfNorm", std::vector{_juvdCdfNorm, _juvdCdfNorm_26}, Rows{{{-38}, 0, 0}, {{-39}, 0, 4}});
    check_special("vdErfInv", std::vector{_juvdErfInv, _juvdErfInv_26}, Rows{{{-SUBNORMAL}, -0.0, 0}}, 0.5);
    check_special("vdErfcInv", std::vector{_juvdErfcInv, _juvdErfcInv_26},
                  Rows{{{SUBNORMAL}, INF, 2}, {{-SUBNORMAL}, INF, 2}});
    check_special("vsCdfNormInv", std::vector{_juvsCdfNormInv, _juvsCdfNormInv_11},
                  RowsF{{{SUBNORMALF}, -INFF, 2}, {{-SUBNORMALF}, -INFF, 2}}, 0.5f);
    // Left on, the mode would break the tests that expect SUBNORMAL as a result.
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

}  // namespace
