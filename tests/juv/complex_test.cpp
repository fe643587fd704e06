// Complex arithmetic: parts right to the last digit also when products cancel, special operands, and reports.
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <complex>
#include <cstdlib>
#include <random>

#include "juv/calls.hpp"
#include "juv/complex_accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;
using c32 = std::complex<float>;
using c64 = std::complex<double>;

// The worst error of a part, in units in the last place, over numbers of all usual sizes whose products often cancel.
template <class T, class Exact>
double worst_error(void (*f)(std::int32_t, const std::complex<T>*, const std::complex<T>*, std::complex<T>*),
                   Exact exact) {
    constexpr int N = 20000;
    // The fixed seed gives the kernels of one type the same operands on every run, so a failure
    // can be repeated.
    std::mt19937_64 random(1);
    std::vector<std::complex<T>> a(N), b(N), r(N);
    for (int i = 0; i < N; ++i) {
        // A part is at most 2 in size before it is scaled by 2^0 to 2^19, so the two parts of a
        // number can differ by many binary orders.
        auto draw = [&] {
            return T(std::ldexp(std::uniform_real_distribution(-2.0, 2.0)(random), int(random() % 20)));
        };
        a[i] = {draw(), draw()};
        b[i] = {draw(), draw()};
        // Every second pair cancels. With b = (a.im * (1 + k * eps), a.re) and k from 0 to 15, the
        // real part of the product is about a.re * a.im * k * eps: for k = 3 it is just 3 eps of
        // the two products it is the difference of. Rounding these products to T before the
        // subtraction would leave hardly a right digit.
        if (i % 2) b[i] = {a[i].imag() * (1 + std::numeric_limits<T>::epsilon() * T(random() % 16)), a[i].real()};
    }
    f(N, a.data(), b.data(), r.data());
    double worst = 0;
    for (int i = 0; i < N; ++i) {
        // The 113 bits of this type hold the product of two doubles, at most 106 bits, exactly.
        // Only sums and divisions round, far below the last place of T.
        __float128 re, im;
        exact(__float128(a[i].real()), __float128(a[i].imag()), __float128(b[i].real()), __float128(b[i].imag()), re,
              im);
        auto error = [](T result, __float128 x) {
            // The unit is the spacing of T at the exact value: for double and x = 3 the exponent
            // is 1 and the unit 2^-51.
            const double unit = std::ldexp(std::numeric_limits<T>::epsilon(), std::ilogb(double(x)));
            // Equality is settled first because an exact 0 makes the unit 0 as well, and 0 / 0 is
            // NaN.
            return x == result ? 0 : std::abs(double(x - result)) / unit;
        };
        worst = std::max({worst, error(r[i].real(), re), error(r[i].imag(), im)});
    }
    return worst;
}

TEST(Complex, PartsAreRightWhateverCancels) {
    auto product = [](auto a, auto b, auto c, auto d, auto& re, auto& im) { re = a * c - b * d, im = a * d + b * c; };
    auto by_conjugate = [](auto a, auto b, auto c, auto d, auto& re, auto& im) {
        re = a * c + b * d, im = b * c - a * d;
    };
    // Multiplies by the conjugate and divides by the squared size of the divisor: (5 + 5i) / (1 +
    // 2i) gives 15 and -5, then 3 - i after the division by 5.
    auto quotient = [=](auto a, auto b, auto c, auto d, auto& re, auto& im) {
        by_conjugate(a, b, c, d, re, im);
        re /= c * c + d * d, im /= c * c + d * d;
    };
    // Correct rounding is off by at most half a unit, so the bound leaves just 0.01 for the
    // kernel's own error.
    EXPECT_LE(worst_error<double>(_juvzMul, product), 0.51);
    EXPECT_LE(worst_error<double>(_juvzMul_50, product), 0.51);
    EXPECT_LE(worst_error<double>(_juvzMulByConj, by_conjugate), 0.51);
    EXPECT_LE(worst_error<double>(_juvzDiv, quotient), 0.51);
    EXPECT_LE(worst_error<float>(_juvcMul, product), 0.51);
    EXPECT_LE(worst_error<float>(_juvcMulByConj_21, by_conjugate), 0.51);
    EXPECT_LE(worst_error<float>(_juvcDiv, quotient), 0.51);
}

// Also where parts, their products or the results leave the range of ordinary numbers.
TEST(Complex, PartsAreRightWhateverTheirSize) {
    using accuracy::Area, accuracy::Range;
    auto square = [](Range first, Range second) { return Area{first, first, second, second}; };
    // 8e307 squared overflows although quotients of such numbers are ordinary, 1e-162 squared is
    // 1e-324 and rounds to 0, and 1e154 squared still fits while the sum of two such squares
    // doesn't. The last area mixes large and tiny parts within one operand, which square can't
    // express.
    const std::vector<Area> areas = {
        square({-8e307, 8e307}, {-8e307, 8e307}), square({-1e-140, 1e-140}, {-1e-140, 1e-140}),
        square({1e-162, 1e-154}, {-1, 1}),        square({1e-162, 1e-154}, {1e-162, 1e-154}),
        square({1e140, 1e154}, {-1e154, 1e9}),    {{-1, 1}, {-1e-250, 1e-250}, {-1e-250, 1e-250}, {-1, 1}}};
    auto check = [&](const char* name, accuracy::ComplexBinary<double>* f, auto exact) {
        accuracy::check_complex<double>(name, std::vector{f}, exact, areas, accuracy::EACH_PART, {0.501});
    };
    check("zMul", _juvzMul, mpc_mul);
    check("zDiv", _juvzDiv, mpc_div);
    // MPC conjugates b in place, so the caller's b is changed after this call.
    check("zMulByConj", _juvzMulByConj, [](mpc_t r, mpc_t a, mpc_t b, mpc_rnd_t rounding) {
        mpc_conj(b, b, rounding);
        mpc_mul(r, a, b, rounding);
    });
}

// Every result has the bits that the element has alone, NaNs included.
template <class T> void check_places(const char* name, std::vector<accuracy::ComplexBinary<T>*> entries) {
    constexpr int N = 20000;
    calls::Draw<std::complex<T>> draw{{std::mt19937_64(1)}};
    std::vector<std::complex<T>> a(N), b(N), r(N);
    for (int i = 0; i < N; ++i) a[i] = draw(), b[i] = draw();
    for (auto f : entries) {
        f(N, a.data(), b.data(), r.data());
        for (int i = 0; i < N; ++i) {
            std::complex<T> alone;
            // A call with one element leaves no neighbours to share a vector with, so a difference
            // shows that the place in the array matters.
            f(1, &a[i], &b[i], &alone);
            // Bytes are compared because NaN never equals itself and -0.0 equals 0. A mismatch
            // leaves this function, but the test goes on with its next check_places call.
            ASSERT_FALSE(std::memcmp(&alone, &r[i], sizeof alone))
                << name << " of " << a[i] << " and " << b[i] << " gives " << r[i] << " and " << alone;
        }
    }
}
// Each entry is compared only with itself, so two entries of one function may differ in their last
// digits.
TEST(Complex, ResultsDoNotDependOnTheirPlace) {
    check_places<double>("zAdd", {_juvzAdd, _juvzAdd_26});
    check_places<float>("cAdd", {_juvcAdd, _juvcAdd_11});
    check_places<double>("zMul", {_juvzMul, _juvzMul_26});
    check_places<double>("zMulByConj", {_juvzMulByConj, _juvzMulByConj_26});
    check_places<double>("zDiv", {_juvzDiv, _juvzDiv_26});
    check_places<float>("cMul", {_juvcMul, _juvcMul_11});
    check_places<float>("cMulByConj", {_juvcMulByConj, _juvcMulByConj_11});
    check_places<float>("cDiv", {_juvcDiv, _juvcDiv_11});
}

using Z = std::vector<Row<c64>>;
using C = std::vector<Row<c32>>;

// A row holds the operands, the expected result and the expected report. Here 3 goes with finite
// parts that overflow; a NaN beside them doesn't hush it, but an infinite operand does, as the
// second and third sums show.
TEST(Complex, SpecialOperands) {
    const float F = std::numeric_limits<float>::max(), I = INFINITY, N = NAN;
    const double D = std::numeric_limits<double>::max();
    check_special("vcAdd", std::vector{_juvcAdd},
                  C{{{{F, 0}, {F, 0}}, {I, 0}, 3},
                    {{{I, 1}, {1, 1}}, {I, 2}, 0},
                    {{{F, I}, {F, 1}}, {I, I}, 0},
                    {{{F, N}, {F, 1}}, {I, N}, 3}});
    check_special("vcAdd", std::vector{_juvcAdd_11}, C{{{{F, 0}, {F, 0}}, {I, 0}, 0}});
    check_special("vzSub", std::vector{_juvzSub},
                  Z{{{{D, 0}, {-D, 0}}, {INF, 0}, 3}, {{{INF, 0}, {INF, 0}}, {NAN, 0}, 0}});
    // 2e38 * 2 is beyond float, yet the real part 4e38 - 4e38 must be 0, not NaN. In the second
    // row I * 0 makes both parts of the plain formula NaN, and infinities are still expected.
    check_special("vcMul", std::vector{_juvcMul},
                  C{{{{2e38f, 2e38f}, {2, 2}}, {0, I}, 3}, {{{I, I}, {0, 1}}, {-I, I}, 0}});
    // Tiny products keep the sign of their exact difference: 1e-400 - 2e-400 must give -0.0, where
    // two products rounded to 0 first would give 0.
    check_special("vzMul", std::vector{_juvzMul},
                  Z{{{{1e300, 1e300}, {1e10, 1e10}}, {0, INF}, 3},
                    {{{2, 0}, {3, 4}}, {6, 8}, 0},
                    {{{INF, 0}, {1, 0}}, {INF, NAN}, 0},
                    {{{INF, 0}, {0, 1}}, {NAN, INF}, 0},
                    {{{0, 0}, {INF, 1}}, {NAN, NAN}, 0},
                    {{{1, NAN}, {INF, 0}}, {NAN, NAN}, 0},
                    {{{-0.0, 0}, {1, 1}}, {-0.0, 0}, 0},
                    {{{1e-200, 2e-200}, {1e-200, 1e-200}}, {-0.0, 0}, 0},
                    {{{1, 1e-300}, {1, 1e-300}}, {1, 2e-300}, 0},
                    {{{4, 0x1.fffffffffffffp-1021}, {0, 32}}, {-0x1.fffffffffffffp-1016, 128}, 0},
                    {{{1e-300, 3e-300}, {1e-20, 5e-10}},
                     {std::bit_cast<double>(0x800114202B9D749Eu), std::bit_cast<double>(0x00005C0AB934968Fu)},
                     0}});
    // Unlike real division, a zero divisor reports 0 here; only finite quotients that are too
    // large report 3.
    check_special("vcDiv", std::vector{_juvcDiv},
                  C{{{{F, F}, {0.5, 0}}, {I, I}, 3},
                    {{{1, 1}, {0x1p-149f, 0}}, {I, I}, 3},
                    {{{1, 0}, {0, 0}}, {I, N}, 0},
                    {{{0, 0}, {0, 0}}, {N, N}, 0},
                    {{{I, N}, {1, 2}}, {I, -I}, 0},
                    {{{N, I}, {0, 0}}, {N, I}, 0},
                    {{{F, F}, {I, I}}, {0, 0}, 0},
                    {{{I, I}, {I, I}}, {N, N}, 0}});
    // The squares of these divisors, 1e60 and 1e-60, don't fit in float, but the quotients are
    // plain 2 and -2i.
    check_special("vcDiv", std::vector{_juvcDiv_11},
                  C{{{{2e30f, 0}, {1e30f, 0}}, {2, 0}, 0}, {{{2e-30f, 0}, {0, 1e-30f}}, {0, -2}, 0}});
    check_special("vzDiv", std::vector{_juvzDiv},
                  Z{{{{1e308, 1e308}, {1e308, 1e308}}, {1, 0}, 0},
                    {{{1e-320, 3e-320}, {2e-320, 1e-320}}, {1, 1}, 0},
                    {{{2, 0}, {1e300, 1e-300}}, {2e-300, -0.0}, 0},
                    {{{1e300, 1e300}, {1e-300, 1e-300}}, {INF, 0}, 3},
                    {{{3, 4}, {0, 2}}, {2, -1.5}, 0},
                    {{{5e-324, 0}, {3, 0}}, {0, 0}, 0},
                    {{{1, 1}, {-0.0, 0}}, {-INF, -INF}, 0},
                    {{{2, 3}, {-INF, 1}}, {-0.0, -0.0}, 0},
                    {{{D, D}, {INF, INF}}, {0, 0}, 0}});
}

// 1e-310 counts as 0 as an operand, and so does the product 1e-200 * 1e-115 = 1e-315 as a result.
TEST(Complex, SubnormalsFlushAlsoInSpecialLanes) {
    _juvSetMode(JUV_FLUSH_DENORMALS_ON);
    check_special("vzMul", std::vector{_juvzMul},
                  Z{{{{1e-310, 1}, {1, 0}}, {0, 1}, 0}, {{{1e-200, 0}, {1e-115, 0}}, {0, 0}, 0}});
    // The mode outlasts the calls, and other tests expect subnormal results.
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

// The sign bit is read directly, since == can't tell -0.0 from 0 and fails for NaN. Computing 0 -
// x would leave the first imaginary part at +0.
TEST(Complex, ConjugateTurnsOneBit) {
    const c32 a[] = {{1, 0}, {-2, NAN}};
    c32 r[2];
    _juvcConj(2, a, r);
    EXPECT_TRUE(r[0].real() == 1 && std::signbit(r[0].imag()) && r[1].real() == -2 && std::signbit(r[1].imag()));
}

}  // namespace
