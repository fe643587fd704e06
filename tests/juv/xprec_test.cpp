// The 80-bit functions: accuracy against MPFR, special values, and the caller's errno.
#include "juv/xprec/xprec.hpp"

#include <gtest/gtest.h>
#include <mpfr.h>

#include <cstdlib>
#include <random>

namespace {

using namespace juv;

// f returns the pointer to its result, which the tests below rely on. exact is the MPFR function
// it is measured against, for arguments drawn from low up to high.
struct Function {
    const char* name;
    JuvXprec* (*f)(JuvXprec*, const JuvXprec*);
    int (*exact)(mpfr_ptr, mpfr_srcptr, mpfr_rnd_t);
    double low, high;
};
// An 80-bit exp overflows past about 11356 and loses digits to subnormals below about -11355, so
// 11000 either way keeps full precision.
const Function FUNCTIONS[] = {{"sqrt", juv_sqrtl, mpfr_sqrt, 0, 1e10},   {"exp", juv_expl, mpfr_exp, -11000, 11000},
                              {"log", juv_logl, mpfr_log, 1e-3, 1e3},    {"log1p", juv_log1pl, mpfr_log1p, -0.9, 9},
                              {"sin", juv_sinl, mpfr_sin, -1e10, 1e10},  {"cos", juv_cosl, mpfr_cos, -1e10, 1e10},
                              {"tan", juv_tanl, mpfr_tan, -100, 100},    {"asin", juv_asinl, mpfr_asin, -1, 1},
                              {"acos", juv_acosl, mpfr_acos, -1, 1},     {"atan", juv_atanl, mpfr_atan, -1e3, 1e3},
                              {"sinh", juv_sinhl, mpfr_sinh, -20, 20},   {"cosh", juv_coshl, mpfr_cosh, -20, 20},
                              {"tanh", juv_tanhl, mpfr_tanh, -5, 5},     {"asinh", juv_asinhl, mpfr_asinh, -1e3, 1e3},
                              {"acosh", juv_acoshl, mpfr_acosh, 1, 1e3}, {"atanh", juv_atanhl, mpfr_atanh, -1, 1}};

TEST(Xprec, KeepsNearlyAllDigits) {
    mpfr_t x, exact;
    // 200 bits hold any 64-bit significand exactly and make the reference's own rounding
    // negligible.
    mpfr_inits2(200, x, exact, nullptr);
    for (const Function& function : FUNCTIONS) {
        std::mt19937_64 random(1);
        std::uniform_real_distribution<long double> draw(function.low, function.high);
        for (int i = 0; i < 5000; ++i) {
            const JuvXprec argument = draw(random);
            JuvXprec result;
            ASSERT_EQ(function.f(&result, &argument), &result);
            mpfr_set_ld(x, argument, MPFR_RNDN);
            function.exact(exact, x, MPFR_RNDN);
            mpfr_set_ld(x, result, MPFR_RNDN);
            // The difference is divided by the exact value and takes its sign, hence the absolute
            // value below. The limit is 2^-61, four times the spacing of 80-bit numbers just above
            // 1.
            mpfr_reldiff(x, exact, x, MPFR_RNDN);
            ASSERT_LT(std::abs(mpfr_get_d(x, MPFR_RNDN)), 4 * 0x1p-63) << function.name << " of " << argument;
        }
    }
    mpfr_clears(x, exact, nullptr);
}

TEST(Xprec, SpecialArgumentsLeaveErrnoAlone) {
    const JuvXprec zero = 0, minus_one = -1, minus_zero = -0.0L, huge = 12000, infinity = INFINITY;
    JuvXprec r;
    // A marker that must survive every call below. A C library may set ERANGE for the logarithm of
    // 0, for one.
    errno = 77;
    EXPECT_EQ(*juv_logl(&r, &zero), -INFINITY);
    EXPECT_TRUE(std::isnan(*juv_logl(&r, &minus_one)));
    EXPECT_EQ(*juv_log1pl(&r, &minus_one), -INFINITY);
    EXPECT_EQ(*juv_expl(&r, &huge), INFINITY);
    EXPECT_EQ(*juv_atanhl(&r, &minus_one), -INFINITY);
    EXPECT_TRUE(std::isnan(*juv_acoshl(&r, &zero)));
    EXPECT_TRUE(std::isnan(*juv_sinl(&r, &infinity)));
    EXPECT_TRUE(std::signbit(*juv_sqrtl(&r, &minus_zero)));
    // The ordinate comes first: atan2(0, -1) is pi, while swapped arguments would give -pi/2.
    EXPECT_EQ(*juv_atan2l(&r, &zero, &minus_one), std::acos(-1.0L));
    EXPECT_EQ(errno, 77);
}

TEST(Xprec, TwoResultsComeInOrder) {
    const JuvXprec x = -0.5;
    JuvXprec odd, even;
    juv_sincosl(&x, &odd, &even);
    // At -0.5 the first result is negative and the second positive, so swapped results show.
    EXPECT_EQ(odd, std::sin(x));
    EXPECT_EQ(even, std::cos(x));
    juv_sinhcoshl(&x, &odd, &even);
    EXPECT_EQ(odd, std::sinh(x));
    EXPECT_EQ(even, std::cosh(x));
}

TEST(Xprec, AResultMayTakeTheArgumentsPlace) {
    for (auto f : {juv_sincosl, juv_sinhcoshl}) {
        const JuvXprec x = -0.5;
        JuvXprec odd, even, place = x, other;
        f(&x, &odd, &even);
        f(&place, &place, &other);
        EXPECT_EQ(place, odd);
        EXPECT_EQ(other, even);
        // The call above has overwritten the argument. Now the second result takes its place,
        // which fails if the function stores that result before it has finished with the argument.
        place = x;
        f(&place, &other, &place);
        EXPECT_EQ(other, odd);
        EXPECT_EQ(place, even);
    }
}

}  // namespace
