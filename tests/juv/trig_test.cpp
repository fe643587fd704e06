// Trigonometric functions: accuracy for angles of any size, special values and what they report.
#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

constexpr double INF = INFINITY, MAX = std::numeric_limits<double>::max(), SUBNORMAL = 0x1p-1074;
constexpr float INFF = INFINITY, MAXF = std::numeric_limits<float>::max(), SUBNORMALF = 0x1p-149f;
using Rows = std::vector<special::Row<double>>;
using RowsF = std::vector<special::Row<float>>;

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
HALVES(d, double, )
HALVES(d, double, _50)
HALVES(d, double, _26)
HALVES(s, float, )
HALVES(s, float, _21)
HALVES(s, float, _11)
#undef HALVES

#define DOUBLE_RANGES                                  \
    {{-0.8, 0.8}}, {{-10, 10}}, {{-0x1p24, 0x1p24}}, { \
        { -MAX, MAX }                                  \
    }
#define SINGLE_RANGES                                  \
    {{-0.8, 0.8}}, {{-10, 10}}, {{-0x1p13, 0x1p13}}, { \
        { -MAXF, MAXF }                                \
    }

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

template <class T> std::vector<special::Row<T>> odd_rows() {
    using L = std::numeric_limits<T>;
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
        if (std::isfinite(row.arguments[0])) row.result = 1;
    }
    return rows;
}

TEST(Trig, SpecialValues) {
    check_special("vdSin", std::vector{_juvdSin, _juvdSin_50, _juvdSin_26}, odd_rows<double>());
    check_special("vdTan", std::vector{_juvdTan, _juvdTan_50, _juvdTan_26}, odd_rows<double>());
    check_special("vdSinCos", std::vector{_juvdSine, _juvdSine_50, _juvdSine_26}, odd_rows<double>());
    check_special("vdCos", std::vector{_juvdCos}, even_rows<double>());
    check_special("vdSinCos", std::vector{_juvdCosine, _juvdCosine_50, _juvdCosine_26}, even_rows<double>());
    check_special("vsSin", std::vector{_juvsSin, _juvsSin_21, _juvsSin_11}, odd_rows<float>());
    check_special("vsTan", std::vector{_juvsTan, _juvsTan_21, _juvsTan_11}, odd_rows<float>());
    check_special("vsSinCos", std::vector{_juvsSine, _juvsSine_21, _juvsSine_11}, odd_rows<float>());
    check_special("vsCos", std::vector{_juvsCos}, even_rows<float>());
    check_special("vsSinCos", std::vector{_juvsCosine, _juvsCosine_21, _juvsCosine_11}, even_rows<float>());
}

}  // namespace
