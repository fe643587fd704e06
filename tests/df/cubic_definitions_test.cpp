// Every cubic spline against its definition: the slopes at the sites are the solution of the conditions that the kind
// of spline and its ends name. They are written down here as such and solved in long double.
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <map>
#include <utility>

#include "df/constructions.hpp"

namespace {

using Real = long double;
using Slopes = std::vector<Real>;

struct Definition {
    Kind kind;
    std::int64_t bc_type;
    std::vector<Real> x, y, bc, ic;
    Real tie;  // below it Akima's weights count as none

    std::int64_t last() const { return std::int64_t(x.size()) - 1; }  // site
    Real width(std::int64_t cell) const { return x[cell + 1] - x[cell]; }
    Real chord(std::int64_t cell) const { return (y[cell + 1] - y[cell]) / width(cell); }

    // The four coefficients of the cubic with these slopes at both ends of a cell.
    std::array<Real, 4> cubic(std::int64_t cell, const Slopes& s) const {
        const Real h = width(cell), bend = s[cell] + s[cell + 1] - 2 * chord(cell);
        return {y[cell], s[cell], (chord(cell) - s[cell] - bend) / h, bend / (h * h)};
    }
    Real value(std::int64_t cell, const Slopes& s, Real site) const {
        const auto c = cubic(cell, s);
        const Real t = site - x[cell];
        return c[0] + t * (c[1] + t * (c[2] + t * c[3]));
    }
    Real second_derivative(std::int64_t cell, const Slopes& s, Real site) const {
        const auto c = cubic(cell, s);
        return 2 * c[2] + 6 * c[3] * (site - x[cell]);
    }

    // The slope between two cells by the rule of a local cubic. `before` and `behind` are the cells next to them.
    Real local_slope(std::int64_t before, std::int64_t left, std::int64_t right, std::int64_t behind) const {
        const Real a = chord(left), b = chord(right);
        if (kind == AKIMA) {
            // Where there is no such cell, the chords change as they do at the site itself.
            const Real change = std::abs(b - a), change_left = before < 0 ? change : std::abs(a - chord(before));
            const Real change_right = behind < 0 ? change : std::abs(chord(behind) - b),
                       sum = change_left + change_right;
            return sum < tie ? (a + b) / 2 : (change_right * a + change_left * b) / sum;
        }
        return (width(right) * a + width(left) * b) / (width(left) + width(right));  // of the parabola
    }
    Real inner_slope(std::int64_t site) const {
        const Real a = chord(site - 1), b = chord(site);
        if (kind == HERMITE) return ic[site - 1];
        const Real slope = local_slope(site - 2, site - 1, site, site + 1 < last() ? site + 1 : -1);
        if (kind != HYMAN) return slope;
        return a * b <= 0 ? 0 : std::copysign(std::min(std::abs(slope), 3 * std::min(std::abs(a), std::abs(b))), slope);
    }

    // What must be 0 at a site.
    Real condition(std::int64_t site, const Slopes& s) const {
        const std::int64_t n = last();
        if (site > 0 && site < n) {
            return kind == NATURAL ? second_derivative(site - 1, s, x[site]) - second_derivative(site, s, x[site])
                                   : s[site] - inner_slope(site);
        }
        const bool left = site == 0;
        const std::int64_t cell = left ? 0 : n - 1, next = left ? 1 : n - 2, third = left ? 2 : n - 2;
        const std::int64_t first = left ? DF_BC_FIRST_LEFT : DF_BC_FIRST_RIGHT;
        if (bc_type == DF_BC_NONE) return s[site] - (3 * chord(cell) - chord(next)) / 2;
        if (bc_type == DF_BC_NOT_A_KNOT) return value(cell, s, x[third]) - y[third];
        if (bc_type == DF_BC_FREE_END) return second_derivative(cell, s, x[site]);
        if (bc_type == DF_BC_PERIODIC) {
            if (!left) return s[n] - s[0];
            if (kind == NATURAL) return second_derivative(n - 1, s, x[n]) - second_derivative(0, s, x[0]);
            return s[0] - (kind == HERMITE ? bc[0] : local_slope(n - 2, n - 1, 0, 1));
        }
        return (bc_type & first ? s[site] : second_derivative(cell, s, x[site])) - bc[left ? 0 : 1];
    }

    // The conditions are linear, so trying each slope on its own gives their matrix.
    Slopes solve() const {
        const std::size_t n = x.size();
        std::vector<std::vector<Real>> rows(n, std::vector<Real>(n + 1));
        Slopes trial(n, 0);
        for (std::size_t i = 0; i < n; ++i) rows[i][n] = -condition(i, trial);
        for (std::size_t j = 0; j < n; ++j) {
            trial[j] = 1;
            for (std::size_t i = 0; i < n; ++i) rows[i][j] = condition(i, trial) + rows[i][n];
            trial[j] = 0;
        }
        for (std::size_t j = 0; j < n; ++j) {
            auto larger = [j](auto& a, auto& b) { return std::abs(a[j]) < std::abs(b[j]); };
            std::swap(rows[j], *std::max_element(rows.begin() + j, rows.end(), larger));
            for (std::size_t i = 0; i < n; ++i) {
                const Real factor = i == j ? 0 : rows[i][j] / rows[j][j];
                if (factor == 0) continue;
                for (std::size_t k = j; k <= n; ++k) rows[i][k] -= factor * rows[j][k];
            }
        }
        for (std::size_t i = 0; i < n; ++i) trial[i] = rows[i][n] / rows[i][i];
        return trial;
    }
};

// Builds a spline through `sites` values that rise, fall and repeat, and compares all its coefficients.
template <class T> void compare(Kind kind, std::int64_t bc_type, std::int64_t sites, bool uniform) {
    std::vector<T> x(sites), y(sites), bc = {T(1.5), T(-0.5)}, ic(sites - 2);
    for (std::int64_t i = 0; i < sites; ++i) {
        x[i] = T(uniform ? i * 0.75 : i + i * 7 % 5 * 0.125);
        y[i] = T(std::sin(0.9 * i) + i * 5 % 3);
    }
    for (std::size_t i = 0; i < ic.size(); ++i) ic[i] = T(std::cos(i));
    if (bc_type == DF_BC_PERIODIC) y.back() = y.front();

    auto real = [](const std::vector<T>& v) { return std::vector<Real>(v.begin(), v.end()); };
    const Definition definition{kind, bc_type, real(x), real(y), real(bc), real(ic), sizeof(T) == 8 ? 1e-10L : 1e-6L};
    const Slopes slopes = definition.solve();

    Spline<T> spline{kind, x, {y}, bc_type, bc, {}, 0, 0, uniform ? DF_UNIFORM_PARTITION : DF_NO_HINT};
    if (uniform) spline.x = {x.front(), x.back()};
    if (kind == HERMITE) spline.ic = ic;
    const std::vector<T> c = spline.build(DF_NO_HINT, nullptr);
    for (std::size_t i = 0; i < c.size(); ++i) {
        const Real expected = definition.cubic(i / 4, slopes)[i % 4];
        ASSERT_NEAR(c[i], expected, (sizeof(T) == 8 ? 1e-13 : 1e-4) * (10 + std::abs(expected)))
            << "kind " << kind << ", bc_type " << bc_type << ", sites " << sites << ", uniform " << uniform
            << ", coefficient " << i;
    }
}

template <class T> struct CubicDefinitions : testing::Test {};
TYPED_TEST_SUITE(CubicDefinitions, Precisions);

TYPED_TEST(CubicDefinitions, HoldForEveryKindEndAndSize) {
    for (std::int64_t bc_type : {0, 1, 2, 12, 36, 24, 48, 64}) {
        const std::int64_t natural = bc_type == DF_BC_NOT_A_KNOT || bc_type == DF_BC_PERIODIC ? 4 : 2;
        for (auto [kind, least] :
             std::map<Kind, std::int64_t>{{NATURAL, natural}, {AKIMA, 5}, {BESSEL, 4}, {HERMITE, 3}, {HYMAN, 4}}) {
            if (bc_type == DF_BC_NONE && kind != AKIMA) continue;
            for (std::int64_t sites : {least, least + 1, std::int64_t(9), std::int64_t(258)}) {
                compare<TypeParam>(kind, bc_type, sites, false);
                compare<TypeParam>(kind, bc_type, sites, true);
            }
        }
    }
}

// Natural splines whose conditions leave no system to solve: the middle slope is 0 when both cells share one cubic, and
// all slopes are equal when the spline is periodic.
TYPED_TEST(CubicDefinitions, NaturalThroughTwoAndThreeSites) {
    using T = TypeParam;
    struct Case {
        std::int64_t bc_type;
        std::vector<T> x, y, coefficients;
    };
    for (const Case& k : {Case{1, {0, 1, 2}, {0, 1, 4}, {0, 4, -5, 2, 1, 0, 1, 2}},
                          Case{64, {0, 1, 3}, {0, 1, 0}, {0, T(0.5), T(1.5), -1, 1, T(0.5), T(-1.5), T(0.5)}},
                          Case{64, {0, 2}, {1, 5}, {1, 0, 3, -1}}}) {
        const std::vector<T> c = Spline<T>{NATURAL, k.x, {k.y}, k.bc_type, {0}}.build(0, nullptr);
        EXPECT_EQ(c, k.coefficients);
    }
}

// One cubic, however near two of its sites are: y = x^3 here.
TYPED_TEST(CubicDefinitions, NaturalThroughFourSites) {
    using T = TypeParam;
    const T gap = T(0x1p-10);
    const std::vector<T> x = {-1, 0, gap, 1}, y = {-1, 0, gap * gap * gap, 1};
    const std::vector<T> c = Spline<T>{NATURAL, x, {y}, DF_BC_NOT_A_KNOT, {0}}.build(0, nullptr);
    const T expected[] = {-1, 3, -3, 1};
    for (int k = 0; k < 4; ++k) EXPECT_NEAR(c[k], expected[k], 20 * std::numeric_limits<T>::epsilon());
}

}  // namespace
