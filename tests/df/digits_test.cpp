// Constructions keep their digits on data that make it hard: other units, large values, knots beside sites.
#include <cmath>
#include <cstdint>
#include <limits>

#include "df/constructions.hpp"

namespace {

template <class T> struct Digits : testing::Test { static constexpr double UNIT = std::numeric_limits<T>::epsilon(); };
TYPED_TEST_SUITE(Digits, Precisions);

// Other units change nothing but the exponents of the coefficients, as long as these can be told: sites times 2^a and
// values times 2^b give, to the last bit, the coefficients c[k] times 2^(b - k a).
TYPED_TEST(Digits, AnyUnit) {
    using T = TypeParam;
    constexpr int RANGE = std::numeric_limits<T>::max_exponent;  // 128 or 1024
    struct Units {
        const char* what;
        int x, y;
    };
    const Units UNITS[] = {{"narrow cells", -RANGE * 5 / 9, -RANGE * 6 / 7},
                           {"wide cells", RANGE * 5 / 9, RANGE * 6 / 7},
                           {"flat", 0, -RANGE * 2 / 3},
                           {"steep", 0, RANGE * 2 / 3}};
    for (int n : {4, 20}) {
        std::vector<T> x(n), y(n), knots(n + 1);
        for (int i = 0; i < n; ++i) x[i] = T(i + i * 7 % 5 * 0.125), y[i] = T(std::sin(0.9 * i) + i * 5 % 3);
        for (int i = 1; i < n; ++i) knots[i] = T(0.75) * x[i - 1] + T(0.25) * x[i];
        knots[0] = x[0], knots[n] = x[n - 1];
        y[n - 1] = y[0];
        for (Kind kind : {LINEAR, DEFAULT_CUBIC, NATURAL, AKIMA, BESSEL, HERMITE, HYMAN, QUADRATIC}) {
            if (kind == AKIMA && n < 5) continue;
            for (std::int64_t bc_type : {1, 2, 12, 36, 24, 48, 64, 128}) {
                const std::int64_t type = kind == QUADRATIC && bc_type != DF_BC_MIDPOINT_VALUE;
                if (bc_type == DF_BC_MIDPOINT_VALUE ? kind != QUADRATIC : type && (bc_type < 4 || bc_type == 64))
                    continue;
                // The order of the derivative that each condition gives.
                int left = bc_type & DF_BC_FIRST_LEFT ? 1 : 2, right = bc_type & DF_BC_FIRST_RIGHT ? 1 : 2;
                if (bc_type == DF_BC_MIDPOINT_VALUE) left = 0;
                if (bc_type == DF_BC_PERIODIC && kind == HERMITE) left = 1;
                const int inner = kind == HERMITE ? 1 : 2;

                auto build = [&](int a, int b) {
                    auto scaled = [](std::vector<T> values, int exponent) {
                        for (T& value : values) value = std::ldexp(value, exponent);
                        return values;
                    };
                    Spline<T> spline{kind, scaled(x, a), {scaled(y, b)}, bc_type, {}, {}, type, type ? DF_IC_KNOTS : 0};
                    spline.bc = {std::ldexp(T(0.5), b - left * a), std::ldexp(T(-0.25), b - right * a)};
                    if (kind == HERMITE || kind == DEFAULT_CUBIC) {
                        spline.ic = scaled(std::vector<T>(y.begin() + 1, y.end() - 1), b - inner * a);
                    }
                    if (type) spline.ic = scaled(knots, a);
                    return spline.build(DF_NO_HINT, nullptr);
                };
                const std::vector<T> plain = build(0, 0);
                for (const Units& units : UNITS) {
                    // Akima splines have a limit in the caller's unit, below which a change of the slope counts as
                    // none.
                    if (kind == AKIMA && units.y - units.x < 0) continue;
                    const std::vector<T> c = build(units.x, units.y);
                    for (std::size_t i = 0; i < c.size(); ++i) {
                        const int exponent = units.y - int(i % ORDER[kind]) * units.x;
                        ASSERT_EQ(c[i], std::ldexp(plain[i], exponent))
                            << units.what << ", kind " << kind << ", sites " << n << ", bc_type " << bc_type
                            << ", coefficient " << i;
                    }
                }
            }
        }
    }
}

// The slope of a default quadratic spline swings about that of the function, however large its values.
TYPED_TEST(Digits, DefaultQuadraticOfLargeValues) {
    using T = TypeParam;
    const int n = 200;
    std::vector<T> x(n), y(n);
    for (int i = 0; i < n; ++i) x[i] = T(0.1 * i), y[i] = T(100 + std::sin(0.3 * i));
    const T middle = (y[0] + y[1]) / 2;
    const std::vector<T> c = Spline<T>{QUADRATIC, x, {y}, DF_BC_MIDPOINT_VALUE, {middle}}.build(0, nullptr);
    using Real = long double;
    const double tolerance = 300 * this->UNIT;
    Real slope = (4 * (Real(middle) - y[0]) - (Real(y[1]) - y[0])) / (Real(x[1]) - x[0]);
    for (int i = 0; i < n - 1; ++i) {
        const Real chord = (Real(y[i + 1]) - y[i]) / (Real(x[i + 1]) - x[i]);
        ASSERT_NEAR(c[3 * i + 1], slope, tolerance) << i;
        ASSERT_NEAR(c[3 * i + 2] * (x[i + 1] - x[i]), chord - slope, tolerance) << i;
        slope = 2 * chord - slope;
    }
}

// Neighbouring pieces meet with equal value and slope, also where a knot is very near to a site.
TYPED_TEST(Digits, KnotsBesideSites) {
    using T = TypeParam;
    using Real = long double;
    const int n = 40;
    std::vector<T> x(n), y(n), knots(n + 1);
    for (int i = 0; i < n; ++i) x[i] = T(i + i * 7 % 5 * 0.125), y[i] = T(std::sin(0.9 * i) + i * 5 % 3);
    for (double share : {0.001, 0.999, 0.5}) {
        for (int i = 1; i < n; ++i) knots[i] = T(x[i - 1] + share * (x[i] - x[i - 1]));
        knots[0] = x[0], knots[n] = x[n - 1];
        const std::vector<T> c = Spline<T>{QUADRATIC, x, {y}, 12, {1, -1}, knots, 1, DF_IC_KNOTS}.build(0, nullptr);
        for (int i = 1; i < n; ++i) {
            const T *left = &c[3 * i - 3], *right = left + 3;
            const Real t = Real(knots[i]) - x[i - 1], u = Real(knots[i]) - x[i];
            const double tolerance = 50 * this->UNIT * (1 + std::abs(left[1]) + std::abs(right[1]));
            ASSERT_NEAR(left[0] + t * (left[1] + t * left[2]), right[0] + u * (right[1] + u * right[2]), tolerance);
            ASSERT_NEAR(left[1] + 2 * t * left[2], right[1] + 2 * u * right[2], tolerance) << share << ", knot " << i;
        }
    }
}

}  // namespace
