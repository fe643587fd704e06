// Functions of complex numbers: accuracy of each part, special values and what they report.
#include <cstdlib>
#include <numbers>

#include "juv/calls.hpp"
#include "juv/complex/scalar.hpp"
#include "juv/complex_accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;
using accuracy::check_complex;
constexpr double PI = std::numbers::pi, LN2 = std::numbers::ln2;

// The order must be that of PROMISES and ACCURACIES, high accuracy first, because check_complex
// pairs entries with both by index.
#define Z_ENTRIES(F) \
    std::vector { _juvz##F, _juvz##F##_50, _juvz##F##_26 }
#define C_ENTRIES(F) \
    std::vector { _juvc##F, _juvc##F##_21, _juvc##F##_11 }
// The areas serve both precisions, so their bounds and the results must suit float too. The macro
// is variadic because the commas inside braces would otherwise split an area into several
// arguments.
#define CHECK_BOTH(F, REFERENCE, ...)                                      \
    check_complex<double>("z" #F, Z_ENTRIES(F), REFERENCE, {__VA_ARGS__}); \
    check_complex<float>("c" #F, C_ENTRIES(F), REFERENCE, {__VA_ARGS__})

TEST(ComplexFunctions, AccuracyOfExponentialAndHyperbolicFunctions) {
    // With a real part up to 80 the result stays below 5.6e34, within the range of float.
    // Imaginary parts up to 1e30 need a careful reduction of the angle, and those below 1e-30 show
    // whether a tiny part survives beside a large one.
    CHECK_BOTH(Exp, mpc_exp, {{-80, 80}, {-10, 10}}, {{-1e-3, 1e-3}, {-1e30, 1e30}}, {{-80, 80}, {-1e-30, 1e-30}});
    CHECK_BOTH(Sinh, mpc_sinh, {{-80, 80}, {-10, 10}}, {{-1e-3, 1e-3}, {-1e30, 1e30}}, {{-2, 2}, {-1e-30, 1e-30}});
    CHECK_BOTH(Cosh, mpc_cosh, {{-80, 80}, {-10, 10}}, {{-1e-3, 1e-3}, {-1e30, 1e30}}, {{-2, 2}, {-1e-30, 1e-30}});
    CHECK_BOTH(Tanh, mpc_tanh, {{-40, 40}, {-10, 10}}, {{-1e-3, 1e-3}, {-1e30, 1e30}}, {{-2, 2}, {-1e-30, 1e-30}});
    // Where the error of the largest sine counts twice.
    check_complex<double, 20000>("zTanh", Z_ENTRIES(Tanh), mpc_tanh, {{{0.0618, 0.0625}, {2.353, 2.3561}}});
}
TEST(ComplexFunctions, AccuracyOfTrigonometricFunctions) {
    // Here it is the imaginary part that drives the growth, so the bound of 80 moves there.
    CHECK_BOTH(Sin, mpc_sin, {{-10, 10}, {-80, 80}});
    CHECK_BOTH(Cos, mpc_cos, {{-10, 10}, {-80, 80}});
    CHECK_BOTH(Tan, mpc_tan, {{-10, 10}, {-40, 40}});
}
TEST(ComplexFunctions, AccuracyOfLogarithmsAndRoots) {
    // Around 1 the logarithm of the modulus is close to zero, and its error counts in units of
    // that small value. This is where cancellation would show.
    CHECK_BOTH(Ln, mpc_log, {{-1e30, 1e30}, {-1e30, 1e30}}, {{-1, 1}, {-1, 1}}, {{0.99, 1.01}, {-1e-3, 1e-3}});
    CHECK_BOTH(Log10, mpc_log10, {{-1e30, 1e30}, {-1e30, 1e30}}, {{-1, 1}, {-1, 1}}, {{0.99, 1.01}, {-1e-3, 1e-3}});
    CHECK_BOTH(Sqrt, mpc_sqrt, {{-1e30, 1e30}, {-1e30, 1e30}}, {{-1, 1}, {-1, 1}});
    // Squares that leave the range
    check_complex<double>(
        "zSqrt", Z_ENTRIES(Sqrt), mpc_sqrt,
        {{{-8e307, 8e307}, {-8e307, 8e307}}, {{-1e-150, 1e-150}, {-1e-150, 1e-150}}, {{-2, 2}, {1e-307, 1e-280}}});
}
// Also close to the points +-1 and +-i and along the axes.
const std::vector<accuracy::Area> INVERSE_AREAS = {{{-5, 5}, {-5, 5}},
                                                   {{0.99, 1.01}, {-1e-3, 1e-3}},
                                                   {{-1e-3, 1e-3}, {0.99, 1.01}},
                                                   {{1, 1}, {-1e-3, 1e-3}},
                                                   {{1, 1e30}, {0, 1e-3}}};
TEST(ComplexFunctions, AccuracyOfInverseTrigonometricFunctions) {
    CHECK_BOTH(Asin, mpc_asin, INVERSE_AREAS);
    CHECK_BOTH(Acos, mpc_acos, INVERSE_AREAS);
    CHECK_BOTH(Atan, mpc_atan, INVERSE_AREAS);
}
TEST(ComplexFunctions, AccuracyOfInverseHyperbolicFunctions) {
    CHECK_BOTH(Asinh, mpc_asinh, INVERSE_AREAS);
    CHECK_BOTH(Acosh, mpc_acosh, INVERSE_AREAS);
    CHECK_BOTH(Atanh, mpc_atanh, INVERSE_AREAS);
}

// Parts whose squares leave the range: beside ordinary ones, beside each other, and near the points +-1 and +-i.
TEST(ComplexFunctions, AccuracyOfInverseFunctionsOfTinyParts) {
    // TINY begins at the least subnormal number of double. Doubles lie 2^-53 apart below 1 and
    // 2^-52 above it, so NEAR_1 reaches four numbers to either side and holds nine in all.
    constexpr accuracy::Range TINY = {0x1p-1074, 0x1p-400}, ANY = {-5, 5}, NEAR_1 = {1 - 0x1p-51, 1 + 0x1p-50},
                              NEAR_MINUS_1 = {-1 - 0x1p-50, -1 + 0x1p-51};
    auto check = [&](const char* name, const auto& entries, auto reference) {
        check_complex<double>(name, entries, reference, {{ANY, TINY}, {TINY, ANY}, {TINY, TINY}});
        // Only 100 points for each of these areas: they lie beside the branch points, where the
        // reference takes longest.
        check_complex<double, 100>(name, entries, reference, {{NEAR_1, TINY}, {NEAR_MINUS_1, TINY}, {TINY, NEAR_1}});
    };
    check("zAsin", Z_ENTRIES(Asin), mpc_asin);
    check("zAcos", Z_ENTRIES(Acos), mpc_acos);
    check("zAtan", Z_ENTRIES(Atan), mpc_atan);
    check("zAsinh", Z_ENTRIES(Asinh), mpc_asinh);
    check("zAcosh", Z_ENTRIES(Acosh), mpc_acosh);
    check("zAtanh", Z_ENTRIES(Atanh), mpc_atanh);
}

// Relative to the modulus.
TEST(ComplexFunctions, AccuracyOfPowers) {
    using accuracy::Area;
    // All three entries are held to 3 units of the modulus. That is looser than the usual 1 for
    // the first, but tighter than 4 for the second and 2^27 for the third.
    check_complex<double>("zPow", Z_ENTRIES(Pow), mpc_pow,
                          {{{-3, 3}, {-3, 3}, {-5, 5}, {-5, 5}}, {{-1e30, 1e30}, {-1e30, 1e30}, {-3, 3}, {-3, 3}}},
                          accuracy::MODULUS, {3, 3, 3});
    // Without promises of its own this check uses the default ones for float. The larger bases go
    // with exponents within +-1 to keep the powers in range.
    check_complex<float>("cPow", C_ENTRIES(Pow), mpc_pow,
                         {{{-3, 3}, {-3, 3}, {-5, 5}, {-5, 5}}, {{-1e10, 1e10}, {-1e10, 1e10}, {-1, 1}, {-1, 1}}},
                         accuracy::MODULUS);
}

// Special values, the same in both precisions.
using Z = std::complex<double>;
using C = std::complex<float>;
// The rows are written once in double and rounded to float for the second check. They must
// therefore mean the same in both: 3000 overflows either exponential, while 1e300 would turn into
// an infinity in float. Such rows go to check_special directly, for one precision.
template <class F, class G>
void check_values(const std::string& name, std::vector<F*> z, std::vector<G*> c, const std::vector<Row<Z>>& rows) {
    std::vector<Row<C>> in_single;
    for (const Row<Z>& row : rows)
        in_single.push_back({{row.arguments.begin(), row.arguments.end()}, C(row.result), row.status});
    check_special("vz" + name, z, rows);
    check_special("vc" + name, c, in_single);
}
#define CHECK_VALUES(F, ...) check_values(#F, Z_ENTRIES(F), C_ENTRIES(F), {__VA_ARGS__})

// Infinite parts take their signs from the quadrant of the angle: for {3000, 2} the cosine is
// negative and the sine positive, which gives {-INF, INF}. The last number of a row, 3, is the
// status of an overflow.
TEST(ComplexFunctions, SpecialValuesOfExponentialAndHyperbolicFunctions) {
    // An overflow is reported only for arguments without zeros and infinities.
    CHECK_VALUES(Exp, {{{0, 0}}, {1, 0}}, {{{0, -0.0}}, {1, -0.0}}, {{{3000, 1}}, {INF, INF}, 3},
                 {{{3000, 2}}, {-INF, INF}, 3}, {{{3000, 0}}, {INF, 0}}, {{{-3000, -1}}, {0, -0.0}},
                 {{{1, INF}}, {NAN, NAN}}, {{{INF, INF}}, {INF, NAN}}, {{{INF, 2}}, {-INF, INF}},
                 {{{-INF, -INF}}, {0, -0.0}}, {{{-INF, NAN}}, {0, 0}}, {{{NAN, -0.0}}, {NAN, -0.0}});
    // The parts are sinh x cos y and cosh x sin y. So {-0.0, 1} keeps its negative zero and gives
    // sin 1 beside it, and {3000, 2} gets a negative real part from cos 2.
    CHECK_VALUES(Sinh, {{{-0.0, 0}}, {-0.0, 0}}, {{{-0.0, 1}}, {-0.0, std::sin(1)}}, {{{3000, 2}}, {-INF, INF}, 3},
                 {{{3000, 0}}, {INF, 0}}, {{{0, INF}}, {0, NAN}}, {{{INF, 2}}, {-INF, INF}},
                 {{{-INF, 0.5}}, {-INF, INF}}, {{{-INF, NAN}}, {-INF, NAN}}, {{{NAN, 0}}, {NAN, 0}},
                 {{{5, INF}}, {NAN, NAN}});
    // The imaginary part is sinh x sin y, which is odd in x: {-0.0, 0} must give -0.0, and {-3000,
    // 1} a negative infinity.
    CHECK_VALUES(Cosh, {{{0, 0}}, {1, 0}}, {{{-0.0, 0}}, {1, -0.0}}, {{{-3000, 1}}, {INF, -INF}, 3},
                 {{{3000, 0}}, {INF, 0}}, {{{0, NAN}}, {NAN, -0.0}}, {{{0, -INF}}, {NAN, -0.0}},
                 {{{-INF, 0.5}}, {INF, -INF}}, {{{INF, NAN}}, {INF, NAN}}, {{{NAN, 0}}, {NAN, 0}},
                 {{{-NAN, 0}}, {NAN, 0}});
    // For large real parts the result settles at +-1 without an overflow. What is left of the
    // imaginary part is a zero with the sign of sin 2y: for y = 2 that is sin 4, which is
    // negative.
    CHECK_VALUES(Tanh, {{{600, -0.0}}, {1, -0.0}}, {{{-600, 2}}, {-1, -0.0}}, {{{-0.0, 0.5}}, {-0.0, std::tan(0.5)}},
                 {{{INF, NAN}}, {1, 0}}, {{{-INF, -INF}}, {-1, -0.0}}, {{{0, INF}}, {NAN, NAN}},
                 {{{5, INF}}, {NAN, NAN}}, {{{NAN, -0.0}}, {NAN, -0.0}});
    // {0, 3000} overflows just as {1, 3000} does, but its argument contains a zero, so no status
    // is expected.
    CHECK_VALUES(Sin, {{{0, 0}}, {0, 0}}, {{{1, 3000}}, {INF, INF}, 3}, {{{0, 3000}}, {0, INF}},
                 {{{0, INF}}, {0, INF}});
    // The imaginary part is -sin x sinh y, hence the -0.0 for {0, 0} and -INF for {1, 3000}.
    CHECK_VALUES(Cos, {{{0, 0}}, {1, -0.0}}, {{{1, 3000}}, {INF, -INF}, 3}, {{{0, INF}}, {INF, -0.0}},
                 {{{0, NAN}}, {NAN, 0}});
    CHECK_VALUES(Tan, {{{0, 0}}, {0, 0}}, {{{0, INF}}, {0, 1}}, {{{1, -INF}}, {0, -1}});
}

// Numbers and results of any exponent: Gaussian tails, decaying waves, and what is about to overflow.
TEST(ComplexFunctions, AccuracyOverTheWholeRange) {
#define CHECK_DOUBLE_COMPLEX(F, REFERENCE, ...) check_complex<double>("z" #F, Z_ENTRIES(F), REFERENCE, {__VA_ARGS__})
    // ANY stops at 8e307 for two reasons. The modulus, at most 1.14e308, still fits a double, and
    // so does the width of the range, 1.6e308, as std::uniform_real_distribution requires. LARGE
    // spans the point near 709.8 where e^x itself overflows.
    constexpr accuracy::Range ANY = {-8e307, 8e307}, TINY = {-1e-290, 1e-290}, LARGE = {600, 720}, ANGLES = {-10, 10};
    // Below about -708 the results become subnormal and then zero. In the last area e^x may
    // overflow while its product with a tiny sine doesn't: e^1000 is about 2e434, yet times 1e-290
    // it is 2e144. A function that computes e^x first, on its own, fails here.
    CHECK_DOUBLE_COMPLEX(Exp, mpc_exp, {{-750, -600}, ANGLES}, {LARGE, ANGLES}, {{600, 1500}, TINY});
    CHECK_DOUBLE_COMPLEX(Sinh, mpc_sinh, {LARGE, ANGLES}, {{600, 1500}, TINY}, {TINY, TINY});
    CHECK_DOUBLE_COMPLEX(Cosh, mpc_cosh, {LARGE, ANGLES}, {{600, 1500}, TINY});
    // In the first area the real part rounds to 1, while the imaginary part decays like 2 e^(-2x)
    // sin 2y: from about 1e-26 at x = 30 to below the least subnormal number at x = 400.
    CHECK_DOUBLE_COMPLEX(Tanh, mpc_tanh, {{30, 400}, ANGLES}, {TINY, TINY}, {TINY, ANGLES}, {ANGLES, TINY});
    CHECK_DOUBLE_COMPLEX(Ln, mpc_log, {ANY, ANY}, {TINY, TINY});
    CHECK_DOUBLE_COMPLEX(Log10, mpc_log10, {ANY, ANY}, {TINY, TINY});
#undef CHECK_DOUBLE_COMPLEX
    check_complex<double>(
        "zPow", Z_ENTRIES(Pow), mpc_pow,
        {{ANY, ANY, {-3, 3}, {-3, 3}}, {TINY, TINY, {-1, 3}, {-1, 1}}, {{-3, 3}, {-3, 3}, {-900, 900}, {-900, 900}}},
        accuracy::MODULUS, {3, 3, 3});
}

// Near whole quarters of a turn one part is as small as the angle's own rounding error.
TEST(ComplexFunctions, ExponentialsNearWholeQuarters) {
    for (int quarter = 1; quarter < 500; ++quarter) {
        // The real part of the argument is 0, so the result is just the cosine and the sine of the
        // angle. The product is rounded, so neither is zero: for quarter 1 the cosine is about
        // 6.1e-17.
        const double angle = quarter * (std::numbers::pi / 2), small_part[] = {std::cos(angle), std::sin(angle)};
        // Odd quarters have a small cosine, the real part, and even ones a small sine, the
        // imaginary part.
        const int part = quarter % 2 ? 0 : 1;
        const JuvComplexDouble z = {0, angle};
        for (auto exponential : {_juvzExp, _juvzExp_50}) {
            JuvComplexDouble r;
            exponential(1, &z, &r);
            const double got = part ? r.imag() : r.real();
            // The quotient makes this a relative error. A plain difference would accept even a
            // zero in place of 6.1e-17.
            EXPECT_NEAR(got / small_part[part], 1, 4 * std::numeric_limits<double>::epsilon()) << quarter;
        }
    }
}

// |z|^2 is 1 but for a few rounding errors, and all of them count.
TEST(ComplexFunctions, LogarithmsOnTheUnitCircle) {
    const JuvComplexDouble z = {-4.1734179092687941e-09, -1.0000000000000002};
    // The sign of the imaginary part doesn't matter to the modulus. With it turned, |z|^2 - 1
    // becomes x^2 + (y - 1)(y + 1), where y - 1 is exact: 0.17e-16 + 4.44e-16. Leaving out x^2
    // would change the result, about 1.002e-16, by some four percent.
    const long double x = z.real(), y = -z.imag(),
                      expected = std::log1p(x * x + (y - 1) * (y + 1)) / 2 / std::log(10.0L);
    JuvComplexDouble r;
    _juvzLog10(1, &z, &r);
    // The result must lie less than one unit in the last place from the expected value.
    EXPECT_LT(std::abs(r.real() - expected), std::nextafter(double(expected), 1) - double(expected));
}

// Vectors compute whole groups of them, and still each is reported.
TEST(ComplexFunctions, ManyOverflows) {
    std::vector<Z> a(40, Z(800, 2)), r(40);
    for (auto f : {_juvzExp, _juvzExp_50, _juvzSinh}) {
        // The callback is a plain function pointer and can't capture, so its counter is static and
        // has to be set back for each function.
        static int reports;
        reports = 0;
        _juvSetErrorCallBack([](JuvErrorContext* c) {
            // Reports must come one for each element and in rising order of the index.
            EXPECT_EQ(c->index, reports++);
            EXPECT_EQ(c->status, 3);
            // The callback replaces the real part, -INF, with the index. The last loop thus proves
            // that each answer reached its own element and that the imaginary part, INF from sin 2
            // > 0, was left alone.
            c->res1 = c->index;
            return 0;
        });
        f(40, a.data(), r.data());
        _juvClearErrorCallBack();
        EXPECT_EQ(reports, 40);
        for (int i = 0; i < 40; ++i) EXPECT_EQ(r[i], Z(i, INF));
    }
    _juvClearErrStatus();
}

TEST(ComplexFunctions, SinglePrecisionReportsOverflowFromItsOwnRange) {
    // e^89 is about 4.5e38, beyond the largest float, 3.4e38. Times cos 1.5 = 0.07 the real part
    // fits again, at 3.2e37, but the imaginary part doesn't, so one finite part doesn't prevent
    // the report.
    check_special<C>("vcExp", std::vector{_juvcExp, _juvcExp_21, _juvcExp_11},
                     {{{{100, 1}}, {INFINITY, INFINITY}, 3},
                      {{{89, 1.5}}, {0x1.7e46b6p+124f, INFINITY}, 3},
                      {{{100, 0}}, {INFINITY, 0}, 0}});
    check_special<C>("vcCosh", std::vector{_juvcCosh}, {{{{-100, 1}}, {INFINITY, -INFINITY}, 3}});
}

TEST(ComplexFunctions, SpecialValuesOfLogarithmsAndRoots) {
    // The imaginary part is the angle of the argument, and the sign of a zero tells the side of
    // the cut along the negative axis: {-1, -0.0} gives -PI. One infinite part makes the modulus
    // infinite even beside a NaN.
    CHECK_VALUES(Ln, {{{0, 0}}, {-INF, 0}}, {{{-0.0, -0.0}}, {-INF, -PI}}, {{{1, 0}}, {0, 0}}, {{{-1, -0.0}}, {0, -PI}},
                 {{{0, -1}}, {0, -PI / 2}}, {{{INF, -INF}}, {INF, -PI / 4}}, {{{-INF, 2}}, {INF, PI}},
                 {{{3, -INF}}, {INF, -PI / 2}}, {{{NAN, INF}}, {INF, NAN}}, {{{3, NAN}}, {NAN, NAN}},
                 {{{0.7, NAN}}, {NAN, NAN}}, {{{NAN, 0.7}}, {NAN, NAN}});
    // Angles are divided by ln 10 as well: PI becomes 1.3643763538418414, and three quarters of PI
    // become 1.0232822653813811.
    CHECK_VALUES(Log10, {{{10, 0}}, {1, 0}}, {{{-0.0, 0}}, {-INF, 1.3643763538418414}}, {{{0, -0.0}}, {-INF, -0.0}},
                 {{{-INF, INF}}, {INF, 1.0232822653813811}}, {{{INF, NAN}}, {INF, NAN}}, {{{0.7, NAN}}, {NAN, NAN}},
                 {{{NAN, 0.7}}, {NAN, NAN}});
    // The sign of the imaginary part carries over to the root, even from a zero: {-4, -0.0} gives
    // -2i. The case {-3, 4} is exact, as (1 + 2i)^2 = -3 + 4i.
    CHECK_VALUES(Sqrt, {{{-4, -0.0}}, {0, -2}}, {{{-3, 4}}, {1, 2}}, {{{0, 8}}, {2, 2}}, {{{-0.0, -0.0}}, {0, -0.0}},
                 {{{INF, -5}}, {INF, -0.0}}, {{{-INF, -5}}, {0, -INF}}, {{{NAN, -INF}}, {INF, -INF}},
                 {{{INF, NAN}}, {INF, NAN}}, {{{-INF, NAN}}, {NAN, INF}}, {{{-INF, -NAN}}, {NAN, INF}},
                 {{{5, NAN}}, {NAN, NAN}});
    // Just off the unit circle, and at the ends of the range.
    check_special<Z>("vzLn", std::vector{_juvzLn},
                     {{{{0.6, 0.8}}, {0x1.999999999999ap-56, std::atan2(0.8, 0.6)}, 0},
                      {{{MAX, -MAX}}, {710.12928648366389, -PI / 4}, 0},
                      {{{SUBNORMAL, 0}}, {-744.44007192138127, 0}, 0}});
    // The modulus of {-MAX, MAX} exceeds the range although its root doesn't. In the last row the
    // imaginary part is 1e-160 / (2 * 1e150) = 5e-311, a subnormal number that must not be lost.
    check_special<Z>("vzSqrt", std::vector{_juvzSqrt},
                     {{{{-MAX, MAX}}, {6.1017574412827024e153, 1.4730945569055652e154}, 0},
                      {{{SUBNORMAL, 0}}, {0x1p-537, 0}, 0},
                      {{{1e300, 1e-160}}, {1e150, 5e-311}, 0}});
}

TEST(ComplexFunctions, RootsOfZeroRaiseNoFlag) {
    const std::vector<Z> zeros(50);
    std::vector<Z> r(50);
    // Flags stay raised until they are cleared, so one look after both calls covers them. A
    // formula that divides by the root would compute 0 / 0 here and raise the invalid flag.
    std::feclearexcept(FE_ALL_EXCEPT);
    for (auto f : {_juvzSqrt, _juvzSqrt_50}) f(50, zeros.data(), r.data());
    EXPECT_EQ(std::fetestexcept(FE_ALL_EXCEPT & ~FE_INEXACT), 0);
}

// Functions with kernels for each accuracy follow the mode, but for the most accurate ones in double precision.
TEST(ComplexFunctions, FlushedSubnormals) {
    // The mode outlives the calls, so it has to be switched off again at the end of the test.
    _juvSetMode(JUV_FLUSH_DENORMALS_ON);
    // With its parts flushed the argument is a zero, whose logarithm is -INF instead of a finite
    // value near -744. The sign of the imaginary part survives.
    check_special<Z>("vzLn", std::vector{_juvzLn, _juvzLn_50, _juvzLn_26},
                     {{{{SUBNORMAL, -SUBNORMAL}}, {-INF, -0.0}, 0}});
    check_special<Z>("vzSqrt", std::vector{_juvzSqrt_50}, {{{{SUBNORMAL, -SUBNORMAL}}, {0, -0.0}, 0}});
    check_special<Z>("vzSqrt", std::vector{_juvzSqrt}, {{{{SUBNORMAL, 0}}, {0x1p-537, 0}, 0}});
    // Results are flushed as well: the imaginary part in the second row, e^-700 * 1e-10 or about
    // 1e-314, is subnormal and becomes 0.
    check_special<Z>("vzExp", std::vector{_juvzExp_50},
                     {{{{0, -SUBNORMAL}}, {1, -0.0}, 0}, {{{-700, 1e-10}}, {std::exp(-700), 0}, 0}});
    check_special<Z>("vzExp", std::vector{_juvzExp}, {{{{0, SUBNORMAL}}, {1, SUBNORMAL}, 0}});
    check_special<C>("vcExp", std::vector{_juvcExp, _juvcExp_21}, {{{{-SUBNORMALF, SUBNORMALF}}, {1, 0}, 0}});
    // Both functions return so small an argument unchanged, which is why they share a row, and
    // these two keep subnormals in spite of the mode.
    check_special<C>("vcSin", std::vector{_juvcSin, _juvcAtanh},
                     {{{{-SUBNORMALF, SUBNORMALF}}, {-SUBNORMALF, SUBNORMALF}, 0}});
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

TEST(ComplexFunctions, SpecialPowers) {
    // A power is e^(b ln a), so the signs of an overflow come from the angle. For {10, 1} to the
    // power {1000, 1} it is 1000 * 0.09967 + 2.3076 = 101.98, or 1.45 beyond 16 full turns, where
    // both parts are positive. {10, 0} overflows too but contains a zero and reports nothing.
    CHECK_VALUES(Pow, {{{0, 0}, {2, 0}}, {0, 0}}, {{{0, 0}, {2, 1}}, {0, -0.0}}, {{{-0.0, 0}, {2, -1}}, {0, 0}},
                 {{{0, 0}, {0, 0}}, {NAN, NAN}}, {{{0, 0}, {-1, 0}}, {INF, NAN}}, {{{10, 1}, {1000, 1}}, {INF, INF}, 3},
                 {{{10, 1}, {3e8, 1}}, {INF, -INF}, 3}, {{{10, 0}, {1000, 1}}, {-INF, INF}}, {{{2, 3}, {0, 0}}, {1, 0}},
                 {{{INF, 0}, {-1, 0}}, {0, 0}}, {{{1, NAN}, {1, 1}}, {NAN, NAN}});
}

TEST(ComplexFunctions, PowersWithOneExponent) {
    std::vector<Z> a(50, Z(2, 1)), b(50, Z(0.5, -3)), r(50), one(50);
    std::vector<C> c(50, C(2, 1)), d(50, C(0.5, -3)), s(50), single(50);
    // A zero base and a very large one among ordinary elements: they must come out the same
    // whether the exponent is an array or a single number.
    a[40] = c[40] = 0;
    a[3] = Z(1e300, 1e300);
    _juvzPow(50, a.data(), b.data(), r.data());
    _juvcPow(50, c.data(), d.data(), s.data());
    // In single precision the exponent is passed as a value here, while the call in double
    // precision below passes an address.
    _juvcPowx(50, c.data(), d[0], single.data());
    one = a;
    one[0] = b[0];  // the exponent lies in the result
    // Element 0 now has the exponent as its base in both arrays. Its expected power has to be
    // computed again, which the next call does for this element alone.
    a[0] = b[0];
    _juvzPow(1, a.data(), b.data(), r.data());
    // The first result overwrites the exponent, so the function must have read it before it stores
    // anything. Otherwise the elements after it would be raised to a wrong power.
    _juvzPowx(50, one.data(), one.data(), one.data());
    for (int i = 0; i < 50; ++i) {
        EXPECT_TRUE(same(one[i], r[i])) << i << one[i] << r[i];
        EXPECT_TRUE(same(single[i], s[i])) << i << single[i] << s[i];
    }
}

TEST(ComplexFunctions, SpecialValuesOfInverseFunctions) {
    // On the imaginary axis beyond +-i the sign of the zero real part selects the side of the cut:
    // {-0.0, 1.25} gives -LN2, since ln(1.25 + 0.75) = ln 2.
    CHECK_VALUES(Asinh, {{{-0.0, -0.0}}, {-0.0, -0.0}}, {{{0.5, 0}}, {0.48121182505960347, 0}},
                 {{{-0.0, 1.25}}, {-LN2, PI / 2}}, {{{-0.0, 1}}, {-0.0, PI / 2}}, {{{-INF, 5}}, {-INF, 0}},
                 {{{-3, INF}}, {-INF, PI / 2}}, {{{INF, -INF}}, {INF, -PI / 4}}, {{{NAN, INF}}, {INF, NAN}},
                 {{{-INF, NAN}}, {-INF, NAN}}, {{{0, NAN}}, {NAN, NAN}}, {{{NAN, -0.0}}, {NAN, -0.0}});
    CHECK_VALUES(Asin, {{{1.25, -0.0}}, {PI / 2, -LN2}}, {{{0.5, -0.0}}, {0.5235987755982989, -0.0}},
                 {{{-1, 0}}, {-PI / 2, 0}}, {{{INF, NAN}}, {NAN, -INF}}, {{{NAN, 0}}, {NAN, NAN}},
                 {{{0, NAN}}, {0, NAN}});
    // On the real axis beyond +-1 the sign of the zero imaginary part decides: {-1.25, -0.0} gives
    // +LN2 for the imaginary part.
    CHECK_VALUES(Acos, {{{0, 0}}, {PI / 2, -0.0}}, {{{1, 0}}, {0, -0.0}}, {{{-1, 0}}, {PI, -0.0}},
                 {{{-1.25, -0.0}}, {PI, LN2}}, {{{0.5, 0}}, {1.0471975511965979, -0.0}}, {{{0, NAN}}, {PI / 2, NAN}},
                 {{{-INF, -1}}, {PI, INF}}, {{{INF, -INF}}, {PI / 4, INF}}, {{{INF, NAN}}, {NAN, INF}},
                 {{{NAN, -INF}}, {NAN, INF}}, {{{1, NAN}}, {NAN, NAN}});
    // The same numbers as for Acos with the parts exchanged, but not throughout: {0, NAN} keeps PI
    // / 2 there and loses both parts here. Turning one result into the other therefore isn't
    // enough.
    CHECK_VALUES(Acosh, {{{1, 0}}, {0, 0}}, {{{0, -0.0}}, {0, -PI / 2}}, {{{-1.25, -0.0}}, {LN2, -PI}},
                 {{{-0.0, -INF}}, {INF, -PI / 2}}, {{{-INF, -3}}, {INF, -PI}}, {{{NAN, INF}}, {INF, NAN}},
                 {{{0, NAN}}, {NAN, NAN}});
    // +-1 are poles and give infinities. Beyond them the real part is ln(3) / 2 = 0.5493 for 2,
    // and the sign of the zero imaginary part chooses between PI / 2 and -PI / 2.
    CHECK_VALUES(Atanh, {{{1, 0}}, {INF, 0}}, {{{-1, -0.0}}, {-INF, -0.0}},
                 {{{2, -0.0}}, {0.5493061443340549, -PI / 2}}, {{{-0.0, -2}}, {-0.0, -1.1071487177940904}},
                 {{{3, INF}}, {0, PI / 2}}, {{{-INF, 2}}, {-0.0, PI / 2}}, {{{NAN, -INF}}, {0, -PI / 2}},
                 {{{-INF, NAN}}, {-0.0, NAN}}, {{{0, NAN}}, {0, NAN}}, {{{NAN, 0}}, {NAN, NAN}});
    CHECK_VALUES(Atan, {{{0, 1}}, {0, INF}}, {{{-0.0, 2}}, {-PI / 2, 0.5493061443340549}}, {{{NAN, 0}}, {NAN, 0}},
                 {{{INF, NAN}}, {PI / 2, -0.0}}, {{{NAN, INF}}, {NAN, 0}}, {{{-INF, -3}}, {-PI / 2, -0.0}});
    // Far beyond the range of squares.
    check_special<Z>("vzAsinh", std::vector{_juvzAsinh}, {{{{1e300, 1e300}}, {691.81524866905363, PI / 4}, 0}});
    // For large z the real part approaches that of 1/z, here 1 / (2 * 1e300) = 5e-301. For tiny z
    // the result is z itself.
    check_special<Z>("vzAtanh", std::vector{_juvzAtanh},
                     {{{{1e300, 1e300}}, {5e-301, PI / 2}, 0}, {{{1e-300, 1e-300}}, {1e-300, 1e-300}, 0}});
}

// Missing elements come back as they are, report nothing, and change nothing for the elements between them.
template <class T> void check_missing(accuracy::ComplexUnary<T>* f, const char* name) {
    constexpr T NOTHING = std::numeric_limits<T>::quiet_NaN(), LEAST = std::numeric_limits<T>::denorm_min();
    // An element is missing when both parts are NaN. The signs differ so that the comparison of
    // bytes below also notices a changed sign or exchanged parts.
    const std::complex<T> missing(-NOTHING, NOTHING);
    for (std::complex<T> other : {missing, {1.25, -0.5}, {LEAST, 2}, {1, LEAST}, {3000, 2}, {INFINITY, 1}}) {
        std::complex<T> alone = missing;
        _juvClearErrStatus();
        // For the row in which every element is missing nothing is computed: the result expected
        // is the argument, and the status stays as it was cleared.
        if (!std::isnan(other.real())) f(1, &other, &alone);
        const int status = _juvGetErrStatus();
        std::vector<std::complex<T>> a(70, other), r(70);
        // Elements 0, 3, 6 and so on are missing, so ordinary and missing ones alternate within
        // any group that a vector covers.
        for (int i = 0; i < 70; i += 3) a[i] = missing;
        _juvClearErrStatus();
        f(70, a.data(), r.data());
        EXPECT_EQ(_juvGetErrStatus(), status) << name << other;
        // Bytes are compared, so an element must give exactly the same result among others as
        // alone.
        for (int i = 0; i < 70; ++i)
            EXPECT_FALSE(std::memcmp(&r[i], i % 3 ? &alone : &missing, sizeof r[i])) << name << other << i << r[i];
    }
    _juvClearErrStatus();
}
TEST(ComplexFunctions, MissingData) {
#define CHECK_MISSING(F)                 \
    check_missing<double>(_juvz##F, #F); \
    check_missing<float>(_juvc##F, #F);
    CHECK_MISSING(Exp)
    CHECK_MISSING(Ln)
    CHECK_MISSING(Log10)
    CHECK_MISSING(Sin)
    CHECK_MISSING(Cos)
    CHECK_MISSING(Tan)
    CHECK_MISSING(Sinh)
    CHECK_MISSING(Cosh)
    CHECK_MISSING(Tanh)
    CHECK_MISSING(Asin)
    CHECK_MISSING(Acos)
    CHECK_MISSING(Atan)
    CHECK_MISSING(Asinh)
    CHECK_MISSING(Acosh)
    CHECK_MISSING(Atanh)
#undef CHECK_MISSING
}

// Elements that vectors can't serve are left to formulas for single numbers. Where one is not recognised, the two
// differ.
template <class T, class Formula>
void check_agreement(const char* name, accuracy::ComplexUnary<T>* f, Formula formula) {
    calls::Draw<std::complex<T>> draw{{std::mt19937_64(1)}};
    std::vector<std::complex<T>> a(100000), r(a.size());
    for (auto& z : a) z = draw();
    f(int(a.size()), a.data(), r.data());
    auto agree = [](T x, T y) {
        // Four units relative to the expected value, but no less than four times the least
        // subnormal number, because the product with epsilon vanishes for tiny values. For 1 in
        // double precision the tolerance is about 8.9e-16.
        const T tolerance =
            4 * std::max(std::abs(y) * std::numeric_limits<T>::epsilon(), std::numeric_limits<T>::denorm_min());
        // The signs must match even where both numbers are zeros, since they tell the sides of a
        // cut.
        return same(x, y) || (std::signbit(x) == std::signbit(y) && std::abs(x - y) <= tolerance);
    };
    int shown = 0;
    // Stops after five disagreements, lest one wrong case fill the log with up to 100000 messages.
    for (std::size_t i = 0; i < a.size() && shown < 5; ++i) {
        const juv::scalar::Complex exact = formula(a[i]);
        const std::complex<T> expected(T(exact.real()), T(exact.imag()));
        const bool right = agree(r[i].real(), expected.real()) && agree(r[i].imag(), expected.imag());
        EXPECT_TRUE(right) << name << " of " << a[i] << " gives " << r[i] << ", not " << expected;
        shown += !right;
    }
}
TEST(ComplexFunctions, VectorsAgreeWithSingleNumbers) {
// Only the most accurate entries are compared. The formula is a parameter of its own because the
// names differ: Ln goes with log.
#define CHECK_AGREEMENT(F, FORMULA)                                  \
    check_agreement<double>("z" #F, _juvz##F, juv::scalar::FORMULA); \
    check_agreement<float>("c" #F, _juvc##F, juv::scalar::FORMULA);
    CHECK_AGREEMENT(Exp, exp)
    CHECK_AGREEMENT(Ln, log)
    CHECK_AGREEMENT(Log10, log10)
    CHECK_AGREEMENT(Sqrt, sqrt)
    CHECK_AGREEMENT(Sin, sin)
    CHECK_AGREEMENT(Cos, cos)
    CHECK_AGREEMENT(Tan, tan)
    CHECK_AGREEMENT(Sinh, sinh)
    CHECK_AGREEMENT(Cosh, cosh)
    CHECK_AGREEMENT(Tanh, tanh)
    CHECK_AGREEMENT(Asin, asin)
    CHECK_AGREEMENT(Acos, acos)
    CHECK_AGREEMENT(Atan, atan)
    CHECK_AGREEMENT(Asinh, asinh)
    CHECK_AGREEMENT(Acosh, acosh)
    CHECK_AGREEMENT(Atanh, atanh)
#undef CHECK_AGREEMENT
}

}  // namespace
