// Trigonometric functions: accuracy for angles of any size, special values and what they report.
#include <cstdint>
#include <numbers>
#include <utility>

#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;

// The two results of SinCos as functions of their own.
#define HALVES(F, T, ENDING)                                         \
    void _juv##F##Sine##ENDING(std::int32_t n, const T* a, T* r) {   \
        std::vector<T> other(n);                                     \
        _juv##F##SinCos##ENDING(n, a, r, other.data());              \
    }                                                                \
    void _juv##F##Cosine##ENDING(std::int32_t n, const T* a, T* r) { \
        std::vector<T> other(n);                                     \
        _juv##F##SinCos##ENDING(n, a, other.data(), r);              \
    }
// An empty ENDING makes _juvdSine and _juvdCosine, which call _juvdSinCos and drop the other half
// into a scratch vector. With one input and one output array they have the signature that
// check_special tests for.
HALVES(d, double, )
HALVES(d, double, _50)
HALVES(d, double, _26)
HALVES(s, float, )
HALVES(s, float, _21)
HALVES(s, float, _11)
#undef HALVES

const std::vector<accuracy::Ranges> DOUBLE_RANGES = {{{-0.8, 0.8}}, {{-10, 10}}, {{-0x1p24, 0x1p24}}, {{-MAX, MAX}}};
const std::vector<accuracy::Ranges> SINGLE_RANGES = {{{-0.8, 0.8}}, {{-10, 10}}, {{-0x1p13, 0x1p13}}, {{-MAXF, MAXF}}};

TEST(Trig, Accuracy) {
    CHECK_DOUBLE(Sin, mpfr_sin, DOUBLE_RANGES);
    CHECK_DOUBLE(Cos, mpfr_cos, DOUBLE_RANGES);
    CHECK_DOUBLE(Sine, mpfr_sin, DOUBLE_RANGES);
    CHECK_DOUBLE(Cosine, mpfr_cos, DOUBLE_RANGES);
    CHECK_DOUBLE(Tan, mpfr_tan, DOUBLE_RANGES);
    CHECK_SINGLE(Sin, mpfr_sin, SINGLE_RANGES);
    CHECK_SINGLE(Cos, mpfr_cos, SINGLE_RANGES);
    CHECK_SINGLE(Sine, mpfr_sin, SINGLE_RANGES);
    CHECK_SINGLE(Cosine, mpfr_cos, SINGLE_RANGES);
    CHECK_SINGLE(Tan, mpfr_tan, SINGLE_RANGES);
}

// Numbers close to multiples of pi/2, where all but the last digits of the reduction cancel. For each exponent Euclid's
// algorithm finds significands that come ever closer.
template <class T> std::vector<T> near_quarter_turns() {
    constexpr int DIGITS = std::numeric_limits<T>::digits;
    std::vector<T> found;
    mpfr_t turns;
    // 2/pi is scaled by up to 2^971 for double, so 971 of these bits may lie before the point. The
    // remaining 329 hold the fraction that the search needs.
    mpfr_init2(turns, 1300);
    for (int exponent = 2 - DIGITS; exponent <= std::numeric_limits<T>::max_exponent - DIGITS; ++exponent) {
        mpfr_const_pi(turns, MPFR_RNDN);
        mpfr_ui_div(turns, 2, turns, MPFR_RNDN);
        mpfr_mul_2si(turns, turns, exponent, MPFR_RNDN);
        // One unit of the significand is now worth this many quarter turns. Whole ones can go,
        // since a whole significand times them is whole again.
        mpfr_frac(turns, turns, MPFR_RNDN);
        // Significands, and by how much they miss a whole number of quarter turns.
        double x = 1, last_x = 0;
        // 0 is counted as missing by -1, so the two misses begin with opposite signs, and the
        // steps below keep it so.
        __float128 miss = 0, last_miss = -1;
        // Each double takes the leading 53 bits of what is left, so three of them fill the 113
        // bits of __float128.
        for (int i = 0; i < 3; ++i) {
            const double part = mpfr_get_d(turns, MPFR_RNDN);
            miss += part;
            mpfr_sub_d(turns, turns, part, MPFR_RNDN);
        }
        // Each step adds x to last_x as often as it can before the miss would change its sign, so
        // the miss shrinks. At exponent 0 the fraction is 0.6366 and the significands are 1, 2, 3
        // and 11: 3 is 1.9099 quarter turns, 11 is 7.0028.
        for (;;) {
            const double times = std::floor(double(-last_miss / miss)), next = last_x + times * x;
            // From here on T might not hold the significand exactly, and rounding would destroy
            // the closeness.
            if (next >= std::ldexp(1, DIGITS)) break;
            last_miss = std::exchange(miss, last_miss + times * miss);
            last_x = std::exchange(x, next);
            found.push_back(T(std::ldexp(x, exponent)));
        }
    }
    mpfr_clear(turns);
    return found;
}

TEST(Trig, NearQuarterTurns) {
    const auto x = near_quarter_turns<double>();
    const auto y = near_quarter_turns<float>();
#define CHECK_NEAR_QUARTER_TURNS(F, REFERENCE)                                             \
    accuracy::check("d" #F, DOUBLE_ENTRIES(F), REFERENCE, x, x, "close to quarter turns"); \
    accuracy::check("s" #F, SINGLE_ENTRIES(F), REFERENCE, y, y, "close to quarter turns");
    CHECK_NEAR_QUARTER_TURNS(Sin, mpfr_sin)
    CHECK_NEAR_QUARTER_TURNS(Cos, mpfr_cos)
    CHECK_NEAR_QUARTER_TURNS(Sine, mpfr_sin)
    CHECK_NEAR_QUARTER_TURNS(Cosine, mpfr_cos)
    CHECK_NEAR_QUARTER_TURNS(Tan, mpfr_tan)
#undef CHECK_NEAR_QUARTER_TURNS
}

// acos and sqrt(1 - c c) of a result must exist, and a cosine must not depend on the sign of its argument.
template <class T, class F> void check_within_1(std::vector<F*> sines, std::vector<F*> cosines) {
    std::vector<T> x = near_quarter_turns<T>();
    std::mt19937_64 random(1);
    for (int turns = 0; turns < 20000; ++turns) {
        // Either the running count or a random one. Random angles stay below about 1.57e7 for
        // double and 7854 for float, inside the third range of the accuracy test.
        const double quarters = random() % 2 ? turns : double(random() % (sizeof(T) == 8 ? 10'000'000 : 5000));
        x.push_back(T(quarters * std::numbers::pi / 2));
        // A neighbour of the angle just added, between 1 and 2^-39 away. For large angles rounding
        // to T may give the same number again.
        x.push_back(T(x.back() + std::exp2(-double(random() % 40))));
    }
    const int n = int(x.size());
    std::vector<T> minus(n), r(n), of_minus(n);
    for (int i = 0; i < n; ++i) minus[i] = -x[i];
    for (bool cosine : {false, true}) {
        for (auto f : cosine ? cosines : sines) {
            f(n, x.data(), r.data());
            f(n, minus.data(), of_minus.data());
            for (int i = 0; i < n; ++i) {
                ASSERT_LE(std::abs(r[i]), 1) << x[i];
                // Equality takes 0 and -0 for the same. The sign of a zero is left to odd_rows,
                // whose results are compared by their bits.
                ASSERT_EQ(r[i], cosine ? of_minus[i] : -of_minus[i]) << x[i];
            }
        }
    }
}
TEST(Trig, NoResultExceeds1) {
    check_within_1<double>(std::vector{_juvdSin, _juvdSin_50, _juvdSin_26, _juvdSine_50, _juvdSine_26},
                           std::vector{_juvdCos, _juvdCos_50, _juvdCos_26, _juvdCosine_50, _juvdCosine_26});
    check_within_1<float>(std::vector{_juvsSin, _juvsSin_21, _juvsSin_11, _juvsSine_21, _juvsSine_11},
                          std::vector{_juvsCos, _juvsCos_21, _juvsCos_11, _juvsCosine_21, _juvsCosine_11});
}

template <class T> std::vector<special::Row<T>> odd_rows() {
    using L = std::numeric_limits<T>;
    // Near 0 both sine and tangent are x up to terms in x cubed, so tiny arguments come back
    // unchanged, and -0 keeps its sign. Infinities report status 1 and must raise the invalid
    // flag, whereas a NaN passes through without a report.
    return {{{0}, 0, 0},
            {{T(-0.0)}, T(-0.0), 0},
            {{L::denorm_min()}, L::denorm_min(), 0},
            {{-L::min()}, -L::min(), 0},
            {{L::infinity()}, L::quiet_NaN(), 1},
            {{-L::infinity()}, L::quiet_NaN(), 1},
            {{L::quiet_NaN()}, L::quiet_NaN(), 0}};
}
template <class T> std::vector<special::Row<T>> even_rows() {
    std::vector<special::Row<T>> rows = odd_rows<T>();
    for (auto& row : rows) {
        // Near 0 the cosine is 1 - x x / 2, which rounds to exactly 1 for the finite rows.
        // Infinities and NaN keep their result and status.
        if (std::isfinite(row.arguments[0])) row.result = 1;
    }
    return rows;
}

TEST(Trig, SpecialValues) {
    check_special("vdSin", std::vector{_juvdSin, _juvdSin_50, _juvdSin_26}, odd_rows<double>());
    check_special("vdTan", std::vector{_juvdTan, _juvdTan_50, _juvdTan_26}, odd_rows<double>());
    // The wrapper runs SinCos, so a report carries that name, and check_special compares it.
    check_special("vdSinCos", std::vector{_juvdSine, _juvdSine_50, _juvdSine_26}, odd_rows<double>());
    check_special("vdCos", std::vector{_juvdCos, _juvdCos_50, _juvdCos_26}, even_rows<double>());
    check_special("vdSinCos", std::vector{_juvdCosine, _juvdCosine_50, _juvdCosine_26}, even_rows<double>());
    check_special("vsSin", std::vector{_juvsSin, _juvsSin_21, _juvsSin_11}, odd_rows<float>());
    check_special("vsTan", std::vector{_juvsTan, _juvsTan_21, _juvsTan_11}, odd_rows<float>());
    check_special("vsSinCos", std::vector{_juvsSine, _juvsSine_21, _juvsSine_11}, odd_rows<float>());
    check_special("vsCos", std::vector{_juvsCos, _juvsCos_21, _juvsCos_11}, even_rows<float>());
    check_special("vsSinCos", std::vector{_juvsCosine, _juvsCosine_21, _juvsCosine_11}, even_rows<float>());
}

TEST(Trig, FlushedSubnormals) {
    // While this is on, a subnormal sine comes out as a zero of the same sign, where odd_rows
    // expects the subnormal itself. It must be off again at the end, or those rows would fail in
    // later tests.
    _juvSetMode(JUV_FLUSH_DENORMALS_ON);
    const Rows sines = {{{-SUBNORMAL}, -0.0, 0}}, cosines = {{{-SUBNORMAL}, 1, 0}};
    // One name may stand for tangent and SinCos too, because rows with status 0 yield no report to
    // compare it with.
    check_special("vdSin", std::vector{_juvdSin, _juvdSin_50, _juvdSin_26, _juvdTan, _juvdSine}, sines);
    check_special("vdCos", std::vector{_juvdCos, _juvdCosine}, cosines);
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

// One report covers both results, and each can be replaced, also where the sines take the arguments' place.
TEST(Trig, CallbackReplacesBothResults) {
    JuvErrorCallBack callers = _juvSetErrorCallBack([](JuvErrorContext* c) {
        c->res1 = c->index;
        c->res2 = -c->index;
        return 0;
    });
    for (auto f : {_juvdSinCos, _juvdSinCos_50, _juvdSinCos_26}) {
        std::vector<double> sine(40, 1e300), cosine(40);
        sine[3] = sine[17] = sine[38] = INF;
        f(40, sine.data(), sine.data(), cosine.data());
        for (int i : {3, 17, 38}) {
            EXPECT_EQ(sine[i], i);
            EXPECT_EQ(cosine[i], -i);
        }
        EXPECT_NEAR(sine[4], std::sin(1e300), 1e-7);
        EXPECT_NEAR(cosine[39], std::cos(1e300), 1e-7);
    }
    _juvSetErrorCallBack(callers);
    _juvClearErrStatus();
}

}  // namespace
