// Inverse trigonometric functions: accuracy over the whole range, special values and what they report.
#include <cstdlib>
#include <numbers>

#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;

constexpr double PI = std::numbers::pi;
constexpr float PIF = std::numbers::pi_v<float>;

TEST(Inverse, Accuracy) {
    CHECK_DOUBLE(Asin, mpfr_asin, {{-1, 1}}, {{0.45, 0.55}}, {{0.999, 1}});
    CHECK_SINGLE(Asin, mpfr_asin, {{-1, 1}}, {{0.45, 0.55}}, {{0.999, 1}});
    CHECK_DOUBLE(Acos, mpfr_acos, {{-1, 1}}, {{0.45, 0.55}}, {{0.999, 1}}, {{-1, -0.999}});
    CHECK_SINGLE(Acos, mpfr_acos, {{-1, 1}}, {{0.45, 0.55}}, {{0.999, 1}}, {{-1, -0.999}});
    CHECK_DOUBLE(Atan, mpfr_atan, {{SUBNORMAL, MAX}}, {{-30, 30}}, {{0.05, 2}});
    CHECK_SINGLE(Atan, mpfr_atan, {{SUBNORMALF, MAXF}}, {{-30, 30}}, {{0.05, 2}});
}

// In all quadrants, for quotients of every size and for those of some, which have an angle close by in a table.
TEST(Inverse, AccuracyOfTwoArguments) {
    CHECK_DOUBLE(Atan2, mpfr_atan2, {{-MAX, MAX}, {-MAX, MAX}}, {{-30, 30}, {-1, 1}}, {{0.05, 2}, {0.9, 1.1}},
                 {{-1, -0.05}, {-1.1, -0.9}});
    CHECK_SINGLE(Atan2, mpfr_atan2, {{-MAXF, MAXF}, {-MAXF, MAXF}}, {{-30, 30}, {-1, 1}}, {{0.05, 2}, {0.9, 1.1}},
                 {{-1, -0.05}, {-1.1, -0.9}});
}

TEST(Inverse, SpecialValues) {
    const double beyond = 1 + 0x1p-52;
    check_special("vdAsin", std::vector{_juvdAsin, _juvdAsin_50, _juvdAsin_26},
                  Rows{{{-0.0}, -0.0, 0},
                       {{-SUBNORMAL}, -SUBNORMAL, 0},
                       {{1}, PI / 2, 0},
                       {{-1}, -PI / 2, 0},
                       {{beyond}, NAN, 1},
                       {{-INF}, NAN, 1},
                       {{NAN}, NAN, 0}});
    check_special("vdAcos", std::vector{_juvdAcos, _juvdAcos_50, _juvdAcos_26},
                  Rows{{{1}, 0, 0},
                       {{-1}, PI, 0},
                       {{-0.0}, PI / 2, 0},
                       {{SUBNORMAL}, PI / 2, 0},
                       {{-beyond}, NAN, 1},
                       {{INF}, NAN, 1},
                       {{NAN}, NAN, 0}});
    check_special("vdAtan", std::vector{_juvdAtan, _juvdAtan_50, _juvdAtan_26},
                  Rows{{{-0.0}, -0.0, 0},
                       {{-SUBNORMAL}, -SUBNORMAL, 0},
                       {{MAX}, PI / 2, 0},
                       {{INF}, PI / 2, 0},
                       {{-INF}, -PI / 2, 0},
                       {{NAN}, NAN, 0}});
    check_special("vsAsin", std::vector{_juvsAsin, _juvsAsin_21, _juvsAsin_11},
                  RowsF{{{-0.0f}, -0.0f, 0}, {{1}, PIF / 2, 0}, {{-1.0000001f}, NAN, 1}, {{NAN}, NAN, 0}});
    check_special("vsAcos", std::vector{_juvsAcos, _juvsAcos_21, _juvsAcos_11},
                  RowsF{{{1}, 0, 0}, {{-1}, PIF, 0}, {{0}, PIF / 2, 0}, {{INFF}, NAN, 1}, {{NAN}, NAN, 0}});
    check_special("vsAtan", std::vector{_juvsAtan, _juvsAtan_21, _juvsAtan_11},
                  RowsF{{{-0.0f}, -0.0f, 0}, {{SUBNORMALF}, SUBNORMALF, 0}, {{-INFF}, -PIF / 2, 0}, {{NAN}, NAN, 0}});
}

// Every quadrant's ends, for both precisions.
TEST(Inverse, SpecialAngles) {
    const Rows angles = {
        {{0, 0}, 0, 0},          {{-0.0, 0}, -0.0, 0},   {{0, -0.0}, PI, 0},      {{-0.0, -0.0}, -PI, 0},
        {{-0.0, INF}, -0.0, 0},  {{0, -3}, PI, 0},       {{-0.0, -INF}, -PI, 0},  {{2, -0.0}, PI / 2, 0},
        {{-INF, 0}, -PI / 2, 0}, {{INF, -3}, PI / 2, 0}, {{INF, INF}, PI / 4, 0}, {{-INF, -INF}, -3 * PI / 4, 0},
        {{-5, INF}, -0.0, 0},    {{5, -INF}, PI, 0},     {{NAN, 0}, NAN, 0},      {{INF, NAN}, NAN, 0}};
    check_special("vdAtan2", std::vector{_juvdAtan2, _juvdAtan2_50, _juvdAtan2_26}, angles);
    RowsF single;
    for (const auto& row : angles) {
        // 3 pi / 4 is halfway between two floats, nearly.
        const float result =
            std::abs(row.result) == 3 * PI / 4 ? std::copysign(0x1.2d97c8p1f, float(row.result)) : float(row.result);
        single.push_back({{float(row.arguments[0]), float(row.arguments[1])}, result, 0});
    }
    check_special("vsAtan2", std::vector{_juvsAtan2, _juvsAtan2_21, _juvsAtan2_11}, single);
    // Beyond the range of the vector formula.
    check_special("vdAtan2", std::vector{_juvdAtan2, _juvdAtan2_50, _juvdAtan2_26},
                  Rows{{{0x1p1023, 0x1p1023}, PI / 4, 0},
                       {{SUBNORMAL, SUBNORMAL}, PI / 4, 0},
                       {{0x1p-1021, 1}, 0x1p-1021, 0},
                       {{1, 0x1p-1021}, PI / 2, 0}});
}

TEST(Inverse, FlushedSubnormals) {
    _juvSetMode(JUV_FLUSH_DENORMALS_ON);
    check_special("vdAsin", std::vector{_juvdAsin, _juvdAsin_26}, Rows{{{-SUBNORMAL}, -0.0, 0}});
    check_special("vdAtan", std::vector{_juvdAtan, _juvdAtan_26}, Rows{{{-SUBNORMAL}, -0.0, 0}});
    check_special("vdAtan2", std::vector{_juvdAtan2, _juvdAtan2_26},
                  Rows{{{SUBNORMAL, SUBNORMAL}, 0, 0},
                       {{SUBNORMAL, 1}, 0, 0},
                       {{1, -SUBNORMAL}, PI / 2, 0},
                       {{-SUBNORMAL, -1}, -PI, 0},
                       // Quotients just below the range
                       {{0x1.ab9cbd18bd3e9p-716, 0x1.b0b62ed97a3fcp+306}, 0, 0},
                       {{0x1.6a09ce685a175p-1021, 0x1.6a09ce685a176p+1}, 0, 0}});
    // Close to the origin remainders are subnormal. These quotients are just above a power of 2, and their angles
    // below.
    CHECK_DOUBLE(Atan2, mpfr_atan2, {{0x1p-990, 0x1.004p-990}, {0x1.ffcp-986, 0x1p-985}});
    CHECK_SINGLE(Atan2, mpfr_atan2, {{0x1p-103, 0x1.004p-103}, {0x1.ffcp-99, 0x1p-98}});
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

}  // namespace
