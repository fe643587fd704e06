// Real elementary functions: exact results, signs and NaNs, and what a zero divisor reports.
#include <gtest/gtest.h>

#include <bit>
#include <cfenv>
#include <cstdint>

#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;

TEST(Elementary, ArithmeticIsRight) {
    CHECK_DOUBLE(Div, mpfr_div, {{-1e3, 1e3}, {1e-300, 1e300}});
    CHECK_SINGLE(Div, mpfr_div, {{-1e3, 1e3}, {1e-38, 1e38}});
    // The lambda puts the constant 1 first, as MPFR wants the dividend there. The range begins
    // among subnormal numbers, whose reciprocals can overflow: 1 / 1e-320 is beyond double.
    CHECK_DOUBLE(Inv, [](auto r, auto x, auto round) { return mpfr_ui_div(r, 1, x, round); }, {{1e-320, MAX}});
    CHECK_DOUBLE(Mul, mpfr_mul, {{-1e3, 1e3}, {-1e3, 1e3}});
}

// The payload in the low bits tells the two NaNs apart, so only a comparison of bits shows which
// one came through. A kernel that swaps the operands of a sum can return b's.
TEST(Elementary, FirstNanWins) {
    auto nan = [](unsigned payload) { return std::bit_cast<double>(0x7FF8000000000000u | payload); };
    const double a = nan(1), b = nan(2);
    for (auto f : {_juvdAdd, _juvdSub, _juvdMul, _juvdAdd_26}) {
        double r;
        f(1, &a, &b, &r);
        EXPECT_EQ(std::bit_cast<std::uint64_t>(r), std::bit_cast<std::uint64_t>(a));
    }
}

TEST(Elementary, ZeroDivisorsAreSingular) {
    // Report 2 follows from the zero divisor alone, also for 0 / 0, while INF / INF and the
    // overflow of 1 / 4.9e-324 report 0. The last row is 3 / 2 = 1.5 least subnormals, a tie that
    // goes to the even 2, or 1e-323.
    const Rows quotients = {{{6, 0}, INF, 2},        {{-6, 0}, -INF, 2},        {{6, -0.0}, -INF, 2},
                            {{0, 0}, NAN, 2},        {{1, INF}, 0, 0},          {{INF, INF}, NAN, 0},
                            {{1, 4.9e-324}, INF, 0}, {{1.5e-323, 2}, 1e-323, 0}};
    check_special("vdDiv", std::vector{_juvdDiv, _juvdDiv_50, _juvdDiv_26}, quotients);
    check_special("vdInv", std::vector{_juvdInv, _juvdInv_50, _juvdInv_26},
                  Rows{{{0}, INF, 2}, {{-0.0}, -INF, 2}, {{-INF}, -0.0, 0}, {{4}, 0.25, 0}});
    check_special("vsDiv", std::vector{_juvsDiv, _juvsDiv_21},
                  RowsF{{{1, 0}, INFINITY, 2}, {{1, 0x1p127f}, 0x1p-127f, 0}});
    // The fastest single-precision kernels report nothing.
    check_special("vsDiv", std::vector{_juvsDiv_11}, RowsF{{{1, 0}, INFINITY, 0}});
    check_special("vsInv", std::vector{_juvsInv_11}, RowsF{{{0}, INFINITY, 0}});
}

// An argument and what each function must make of it. Ties part round from rint: 2.5 gives 3 and
// 2.
struct Rounding {
    double x, ceil, floor, trunc, round, rint, fraction;
};

TEST(Elementary, Rounding) {
    // Both catch rounding by adding 0.5: half + 0.5 rounds up to 1, though half is below the tie,
    // and big is 2^52 + 1, where the sum would round to the next even integer.
    const double half = 0.49999999999999994, big = 4503599627370497;
    // Zeros carry the sign of x, so -3 has the fraction -0.0. So has -INF, where x - trunc(x)
    // would be NaN.
    const Rounding ROWS[] = {{2.5, 3, 2, 2, 3, 2, 0.5},
                             {-2.5, -2, -3, -2, -3, -2, -0.5},
                             {0.5, 1, 0, 0, 1, 0, 0.5},
                             {-0.5, -0.0, -1, -0.0, -1, -0.0, -0.5},
                             {half, 1, 0, 0, 0, 0, half},
                             {-3, -3, -3, -3, -3, -3, -0.0},
                             {-0.0, -0.0, -0.0, -0.0, -0.0, -0.0, -0.0},
                             {big, big, big, big, big, big, 0},
                             {-INF, -INF, -INF, -INF, -INF, -INF, -0.0},
                             {NAN, NAN, NAN, NAN, NAN, NAN, NAN}};
    for (const Rounding& row : ROWS) {
        auto check = [&](auto f, double expected, const char* name) {
            double r;
            f(1, &row.x, &r);
            EXPECT_TRUE(same(r, expected)) << name << " of " << row.x << " gives " << r;
        };
        check(_juvdCeil, row.ceil, "Ceil");
        check(_juvdFloor, row.floor, "Floor");
        check(_juvdTrunc, row.trunc, "Trunc");
        check(_juvdRound, row.round, "Round");
        check(_juvdRint, row.rint, "Rint");
        // It shares Rint's column because the two differ only in the flag they raise.
        check(_juvdNearbyInt, row.rint, "NearbyInt");
        check(_juvdFrac, row.fraction, "Frac");
        double whole, fraction;
        _juvdModf(1, &row.x, &whole, &fraction);
        EXPECT_TRUE(same(whole, row.trunc) && same(fraction, row.fraction)) << "Modf of " << row.x;
    }
}

TEST(Elementary, OnlyRintRaisesTheInexactFlag) {
    const double x = 2.5;
    double r;
    // Flags stay set until cleared, so without the clearing the flag raised by Rint would be
    // blamed on NearbyInt. 2.5 isn't an integer, which makes its rounding inexact.
    auto raises = [&](auto f) {
        std::feclearexcept(FE_ALL_EXCEPT);
        f(1, &x, &r);
        return std::fetestexcept(FE_INEXACT) != 0;
    };
    EXPECT_TRUE(raises(_juvdRint));
    EXPECT_FALSE(raises(_juvdNearbyInt));
}

}  // namespace
