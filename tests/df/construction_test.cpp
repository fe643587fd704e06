// Spline constructions: against coefficients computed elsewhere, by what must hold for any spline, and their statuses.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <tuple>

#include "df/constructions.hpp"

namespace {

// Builds splines in several ways through Spline::build and checks the coefficients it returns.
// They are stored piece after piece, lowest power first, in powers of the distance from the
// piece's site, so the tests index them by order * piece + power. Some tests compare with stored
// references, some evaluate the pieces, others demand equal results from two storage orders or
// thread settings. Spline::build also checks the status, DF_OK unless told otherwise; only
// Statuses sets up its tasks by hand.
struct Reference {
    Kind kind;
    std::int64_t type, bc_type;
    std::vector<double> bc, ic, coefficients;
};
#include "df/reference.inc"

template <class T> struct Construction : testing::Test {
    static constexpr double TOLERANCE = sizeof(T) == 8 ? 1e-12 : 2e-4;
};
TYPED_TEST_SUITE(Construction, Precisions);

TYPED_TEST(Construction, MatchesReferences) {
    using T = TypeParam;
    for (const Reference& reference : REFERENCES) {
        // With a single function both storage orders would be the same array, so Y goes in twice.
        const Spline<T> spline{reference.kind,       to<T>(X),
                               {to<T>(Y), to<T>(Y)}, reference.bc_type,
                               to<T>(reference.bc),  to<T>(reference.ic),
                               reference.type,       reference.type == 1 ? DF_IC_KNOTS : 0};
        for (std::int64_t yhint : {DF_VALUES_BY_FUNCTION, DF_VALUES_BY_SITE}) {
            const std::vector<T> c = spline.build(yhint, nullptr);
            for (std::size_t i = 0; i < c.size(); ++i) {
                // The reference holds the coefficients of one function; the remainder maps the
                // second function onto the same numbers.
                const double expected = reference.coefficients[i % reference.coefficients.size()];
                // The allowance grows with the coefficient: 90 in double gives 1e-12 * 100 =
                // 1e-10. The 10 keeps it above zero for a coefficient of 0.
                ASSERT_NEAR(c[i], expected, this->TOLERANCE * (10 + std::abs(expected)))
                    << "construction " << reference.kind << ", bc_type " << reference.bc_type << ", coefficient " << i;
            }
        }
    }
}

// Every kind under every condition gives a line back as a line, on listed and on evenly spaced sites.
TYPED_TEST(Construction, LineStaysLine) {
    using T = TypeParam;
    const double slope = 2;
    struct Ends {
        std::int64_t bc_type;
        std::vector<T> bc;
    };
    // A line has slope 2 and second derivative 0, and bc lists the left end first. So 36, slope on
    // the left and second derivative on the right, takes {2, 0}.
    const std::vector<Ends> all = {{1, {}}, {2, {}}, {12, {2, 2}}, {36, {2, 0}}, {24, {0, 2}}, {48, {0, 0}}};
    for (bool uniform : {false, true}) {
        std::vector<T> x = {0, 1, 2, 3, 4, 5, 6}, y;
        if (!uniform) x = {0, T(0.5), 2, 3, T(3.5), 5, 6};
        for (T site : x) y.push_back(T(slope * site + 1));
        // An even partition is given by its two ends; the seven values in y tell the number of
        // sites.
        const std::vector<T> sites = uniform ? std::vector<T>{0, 6} : x;
        auto check = [&](Kind kind, Ends ends, std::vector<T> ic, std::int64_t type, std::int64_t ic_type) {
            const std::int64_t xhint = uniform ? DF_UNIFORM_PARTITION : DF_NO_HINT;
            const Spline<T> spline{kind, sites, {y}, ends.bc_type, ends.bc, ic, type, ic_type, xhint};
            const std::vector<T> c = spline.build(DF_NO_HINT, nullptr);
            for (std::size_t i = 0; i < c.size(); ++i) {
                // For a cubic, index 9 is piece 9 / 4 = 2 and power 9 % 4 = 1, where the slope is
                // expected.
                const int power = int(i % ORDER[kind]);
                const double expected = power == 0 ? y[i / ORDER[kind]] : power == 1 ? slope : 0;
                ASSERT_NEAR(c[i], expected, this->TOLERANCE * 10) << "kind " << kind << ", bc_type " << ends.bc_type
                                                                  << ", uniform " << uniform << ", coefficient " << i;
            }
        };
        for (const Ends& ends : all) {
            for (Kind kind : {NATURAL, AKIMA, BESSEL, HYMAN}) check(kind, ends, {}, 0, 0);
            // Seven sites have five inner ones. Hermite takes the slope at each, the default cubic
            // below takes the second derivative, which is 0 for a line.
            check(HERMITE, ends, std::vector<T>(5, 2), 0, 0);
            check(DEFAULT_CUBIC, ends, std::vector<T>(5, 0), 0, 0);
            if (ends.bc_type > 2) check(QUADRATIC, ends, {}, 1, DF_IC_KNOTS);
        }
        check(LINEAR, {0, {}}, {}, 0, 0);
        check(QUADRATIC, {DF_BC_MIDPOINT_VALUE, {(y[0] + y[1]) / 2}}, {}, 0, 0);
    }
}

// The default cubic takes its second derivatives from ic, at the ends from the condition.
TYPED_TEST(Construction, DefaultCubicHasGivenSecondDerivatives) {
    using T = TypeParam;
    const std::vector<T> x = {0, 1, 3, 4}, y = {1, 2, 0, 1}, second = {3, -2};
    struct Case {
        std::int64_t bc_type;
        T left, right;  // second derivatives at the ends, as far as the condition names them
        T left_slope, right_slope;
    };
    // With bc = {5, 7}, 36 names a slope of 5 on the left and a second derivative of 7 on the
    // right; NAN marks what it leaves open. The periodic 64 uses 5 for both ends, and 2 means
    // second derivatives of 0.
    for (Case e : {Case{2, 0, 0, NAN, NAN}, Case{12, NAN, NAN, 5, 7}, Case{36, NAN, 7, 5, NAN},
                   Case{24, 5, NAN, NAN, 7}, Case{48, 5, 7, NAN, NAN}, Case{64, 5, 5, NAN, NAN}}) {
        const Spline<T> spline{DEFAULT_CUBIC, x, {y}, e.bc_type, {5, 7}, second};
        const std::vector<T> c = spline.build(DF_NO_HINT, nullptr);
        // NAN differs from itself, so an unnamed quantity is compared with its own value and
        // passes if it is finite.
        auto expect = [&](T value, T named) {
            EXPECT_NEAR(value, named == named ? named : value, this->TOLERANCE * 100) << "bc_type " << e.bc_type;
        };
        for (int i = 0; i < 3; ++i) {
            const T *k = &c[4 * i], h = x[i + 1] - x[i];
            EXPECT_NEAR(k[0] + h * (k[1] + h * (k[2] + h * k[3])), y[i + 1], this->TOLERANCE * 100);
            // second[i - 1] belongs to site i: second[0] = 3 is checked at the left end of cell 1
            // here and at the right end of cell 0 in the next line. The outer ends are left to the
            // checks after the loop.
            expect(2 * k[2], i > 0 ? second[i - 1] : T(NAN));
            expect(2 * k[2] + 6 * k[3] * h, i < 2 ? second[i] : T(NAN));
        }
        const T *last = &c[8], h = 1;
        expect(2 * c[2], e.left);
        expect(c[1], e.left_slope);
        expect(2 * last[2] + 6 * last[3] * h, e.right);
        expect(last[1] + 2 * last[2] * h + 3 * last[3] * h * h, e.right_slope);
    }
}

TYPED_TEST(Construction, DefaultQuadraticHasGivenMiddleAndContinuousSlope) {
    using T = TypeParam;
    const std::vector<T> x = {0, 1, 3, 4}, y = {1, 2, 0, 1};
    const std::vector<T> c = Spline<T>{QUADRATIC, x, {y}, DF_BC_MIDPOINT_VALUE, {2}}.build(0, nullptr);
    // The first cell is 1 wide, so its middle is at t = 0.5 and the terms weigh 1, 1/2 and 1/4.
    EXPECT_NEAR(c[0] + c[1] / 2 + c[2] / 4, 2, this->TOLERANCE * 10);
    for (int i = 0; i < 3; ++i) {
        const T *k = &c[3 * i], h = x[i + 1] - x[i];
        EXPECT_NEAR(k[0] + h * (k[1] + h * k[2]), y[i + 1], this->TOLERANCE * 100);
        if (i < 2) {
            EXPECT_NEAR(k[1] + 2 * h * k[2], k[4], this->TOLERANCE * 100);
        }
    }
}

// Flat, gentle and steep cells beside each other.
TYPED_TEST(Construction, HymanIsMonotone) {
    using T = TypeParam;
    std::vector<T> x, y;
    for (int i = 0; i < 40; ++i) {
        // The shift is at most 0.4, so the sites keep increasing, with gaps of 0.7 or 1.2.
        x.push_back(T(i + (i * 7 % 5) * 0.1));
        y.push_back(i == 0 ? 0 : y.back() + (i % 4 ? std::exp2(T(i * 5 % 7 - 3)) : 0));
    }
    const std::vector<T> c = Spline<T>{HYMAN, x, {y}, 2}.build(0, nullptr);
    for (int i = 0; i < 39; ++i) {
        for (double share = 0; share <= 1; share += 0.125) {
            const double t = share * (x[i + 1] - x[i]);
            // The derivative of the piece. Flat cells have slopes of 0, which rounding may push
            // slightly below, so the bound is not 0 itself.
            ASSERT_GE(c[4 * i + 1] + t * (2 * c[4 * i + 2] + 3 * t * c[4 * i + 3]), -1e-5) << i;
        }
    }
}

// Where a value is missing, Hyman splines have none just where the parabolas that give their slopes have none: beside
// flat stretches and extrema too, at both ends and at the seam of periodic splines. Other functions are left alone.
TYPED_TEST(Construction, MissingValues) {
    using T = TypeParam;
    // A flat start, a peak of 3 and equal ends, which the periodic condition needs.
    const std::vector<T> x = {0, 1, 2, 3, 4, 5, 6, 7, 8}, y = {1, 1, 1, 3, 2, 2, 4, 5, 1};
    auto is_nan = [](T c) { return std::isnan(c); };
    for (std::int64_t bc_type : {1, 2, 12, 36, 24, 48, 64}) {
        for (int missing = 0; missing < 9; ++missing) {
            // A gap at site 0 or 8 would make the ends of a periodic function differ, as NAN
            // equals nothing.
            if (bc_type == DF_BC_PERIODIC && missing % 8 == 0) continue;
            std::vector<T> with_gap = y;
            with_gap[missing] = NAN;
            Spline<T> spline{HYMAN, x, {y, with_gap}, bc_type, {0, 0}};
            const std::vector<T> hyman = spline.build(DF_VALUES_BY_SITE, nullptr);
            // Bessel slopes are those of the parabolas without Hyman's limits, so this spline is
            // the model for where NAN belongs.
            spline.kind = BESSEL;
            const std::vector<T> bessel = spline.build(DF_VALUES_BY_SITE, nullptr);
            EXPECT_EQ(std::ranges::count_if(hyman.begin(), hyman.begin() + spline.size(), is_nan), 0);
            for (std::size_t i = spline.size(); i < hyman.size(); ++i) {
                ASSERT_EQ(is_nan(hyman[i]), is_nan(bessel[i]))
                    << "bc_type " << bc_type << ", site " << missing << ", coefficient " << i - spline.size();
            }
        }
    }
}

// Waking threads takes some ten thousand nanoseconds: they are asked for what takes longer.
TYPED_TEST(Construction, ThreadsAreWorthWaking) {
    using T = TypeParam;
    // A lambda can use a static local without capturing it, and only a lambda without captures
    // converts to a plain function pointer.
    static int woken;
    auto run = [](std::int64_t count, std::int64_t, void* context, ThreadBodyFn* body) {
        ++woken;
        for (std::int64_t i = 0; i < count; ++i) body(i, 0, 1, context);
    };
    const ThreadServices counting{run, run, nullptr, nullptr, [] { return std::int64_t(4); }};
    // Each row gives kind, sites, functions and expected requests. Natural splines with 700 * 2 =
    // 1400 values stay on the calling thread, those with 100 * 1000 = 100000 ask once.
    for (auto [kind, sites, functions, expected] : {std::tuple(LINEAR, 5000, 1, 0),
                                                    {LINEAR, 200000, 1, 1},
                                                    {AKIMA, 1000, 1, 0},
                                                    {AKIMA, 50000, 1, 1},
                                                    {NATURAL, 700, 2, 0},
                                                    {NATURAL, 100, 1000, 1}}) {
        woken = 0;
        const std::vector<std::vector<T>> y(functions, std::vector<T>(sites, 1));
        const Spline<T> spline{kind, {0, 1}, y, 2, {}, {}, 0, 0, DF_UNIFORM_PARTITION};
        spline.build(DF_NO_HINT, &counting);
        EXPECT_EQ(woken, expected) << "kind " << kind << ", sites " << sites;
    }
}

// The same bits with one thread and with four, by function and by site, for sizes with threads of their own.
TYPED_TEST(Construction, ResultsDoNotDependOnTheRoad) {
    using T = TypeParam;
    constexpr int N = 10000;
    std::vector<T> x(N);
    std::vector<std::vector<T>> functions(11, std::vector<T>(N));
    for (int i = 0; i < N; ++i) {
        x[i] = T(i + (i * 7919 % 11) * 0.05);
        for (int f = 0; f < 11; ++f) functions[f][i] = T(std::sin(0.37 * i + f));
    }
    for (Kind kind : {LINEAR, NATURAL, AKIMA, BESSEL, HYMAN, HERMITE}) {
        std::vector<T> ic = kind == HERMITE ? std::vector<T>(N - 2, T(0.1)) : std::vector<T>();
        const Spline<T> spline{kind, x, functions, 2, {}, ic};
        const std::vector<T> serial = spline.build(DF_VALUES_BY_FUNCTION, nullptr);
        EXPECT_EQ(serial, spline.build(DF_VALUES_BY_SITE, &THREADS)) << kind;
        // Spline::build fills its result with -99 beforehand, so a -99 left here is a coefficient
        // that was not written.
        EXPECT_EQ(std::ranges::count(serial, T(-99)), 0) << "not all is written, " << kind;
        for (int first : {9, 10}) {  // the last two functions, the last one
            const std::vector<std::vector<T>> some(functions.begin() + first, functions.end());
            const std::vector<T> c = Spline<T>{kind, x, some, 2, {}, ic}.build(0, nullptr);
            // Built without the others, a function must equal its part of the full result, which
            // starts at first * size().
            EXPECT_TRUE(std::equal(c.begin(), c.end(), serial.begin() + first * spline.size())) << kind;
        }
    }
}

// Stored site by site, functions are read eight at a time, and sites in blocks of several sizes.
TYPED_TEST(Construction, OrderOfValuesChangesNoBit) {
    using T = TypeParam;
    struct Case {
        Kind kind;
        std::int64_t type, bc_type;
        // Smaller sizes are skipped, because the construction would refuse them and build would
        // count that as a failure.
        int least_sites;
    };
    const Case CASES[] = {{LINEAR, 0, 0, 2}, {DEFAULT_CUBIC, 0, 2, 3}, {NATURAL, 0, 2, 2},   {NATURAL, 0, 64, 2},
                          {AKIMA, 0, 2, 5},  {BESSEL, 0, 1, 4},        {BESSEL, 0, 64, 4},   {HERMITE, 0, 2, 3},
                          {HYMAN, 0, 2, 4},  {QUADRATIC, 0, 128, 2},   {QUADRATIC, 1, 12, 2}};
    for (int sites : {2, 3, 4, 5, 7, 8, 9, 16, 64, 65, 66, 73, 129, 256, 257, 258, 259, 515}) {
        std::vector<T> x(sites);
        for (int i = 0; i < sites; ++i) x[i] = T(i + i * 7919 % 11 * 0.05);
        // Counts below, at and above one and two groups of eight, so that full groups and
        // remainders both occur.
        for (std::size_t functions : {1, 2, 3, 7, 8, 9, 15, 16, 17}) {
            std::vector<std::vector<T>> y(functions, std::vector<T>(sites));
            for (std::size_t f = 0; f < functions; ++f) {
                // The last site repeats the value of site 0, because the periodic cases demand
                // equal ends.
                for (int i = 0; i < sites; ++i) y[f][i] = T(std::sin(0.37 * (i < sites - 1 ? i : 0) + double(f)));
            }
            for (const Case& k : CASES) {
                if (sites < k.least_sites) continue;
                Spline<T> spline{k.kind, x, y, k.bc_type, {T(0.5), T(0.25)}, {}, k.type, k.type ? DF_IC_KNOTS : 0};
                if (k.kind == HERMITE || k.kind == DEFAULT_CUBIC) spline.ic.assign(sites - 2, T(0.1));
                const std::vector<T> by_function = spline.build(DF_VALUES_BY_FUNCTION, nullptr);
                // The cast gives both elements of the list one type, without which the loop would
                // not compile.
                for (const ThreadServices* services : {(const ThreadServices*)nullptr, &THREADS}) {
                    ASSERT_EQ(spline.build(DF_VALUES_BY_SITE, services), by_function)
                        << "kind " << k.kind << ", bc_type " << k.bc_type << ", sites " << sites << ", functions "
                        << functions;
                }
            }
        }
    }
}

TYPED_TEST(Construction, QuadraticKnots) {
    using T = TypeParam;
    const std::vector<T> x = {0, 1, 2, 3}, y = {1, 2, 0, 1}, bc = {1, -1};
    // With an empty ic the knots lie halfway between the sites, at 0.5, 1.5 and 2.5. The lists
    // below spell out the same knots and must give equal coefficients.
    Spline<T> spline{QUADRATIC, x, {y}, 12, bc, {}, 1, DF_IC_KNOTS};
    const std::vector<T> halfway = spline.build(0, nullptr);
    spline.ic = {0, T(0.5), T(1.5), T(2.5), 3};
    EXPECT_EQ(spline.build(0, nullptr), halfway);
    // A uniform grid is given by its first and last inner knot; three knots from 0.5 to 2.5 put
    // the middle one at 1.5.
    spline.ic = {T(0.5), T(2.5)};
    spline.ic_type = DF_IC_UNIFORM_KNOTS;
    EXPECT_EQ(spline.build(0, nullptr), halfway);
    // On a uniform partition the list may end with the stored right end.
    Spline<T> uniform{QUADRATIC,           {0, 3}, {y}, 12, bc, {0, T(0.5), T(1.5), T(2.5), 3}, 1, DF_IC_KNOTS,
                      DF_UNIFORM_PARTITION};
    EXPECT_EQ(uniform.build(0, nullptr), halfway);
    // Two sites: two pieces that meet at the knot.
    const std::vector<T> two = Spline<T>{QUADRATIC, {0, 1}, {{0, 1}}, 12, {0, 0}, {}, 1, DF_IC_KNOTS}.build(0, nullptr);
    // The pieces are 2t^2 from site 0 and 1 - 2t^2 from site 1. At the knot t is 0.5 and -0.5, and
    // both give value 0.5 and slope 2.
    EXPECT_EQ(two, (std::vector<T>{0, 0, 2, 1, 0, -2}));
    // The only knot of a grid between two sites is its last one.
    const Spline<T> grid{QUADRATIC, {0, 1}, {{0, 1}}, 12, {0, 0}, {T(0.25), T(0.5)}, 1, DF_IC_UNIFORM_KNOTS};
    EXPECT_EQ(grid.build(0, nullptr), two);

    spline.ic_type = DF_IC_KNOTS;
    // The first inner knot has to lie strictly between the sites 0 and 1, so either site itself is
    // refused, and so is NAN.
    for (T bad : {T(0), T(1), T(NAN)}) {
        spline.ic = {0, bad, T(1.5), T(2.5), 3};
        spline.build(0, nullptr, DF_BAD_IC);
    }
}

// The last knot on a uniform partition may be what the step gives for the last site. The caller's compiler rounds that
// once or twice.
TYPED_TEST(Construction, LastKnotComputedByTheCaller) {
    using T = TypeParam;
    const int last = 6;
    for (int i = 0; i < 50; ++i) {
        const T from = T(-1e5 - i / 7.0), to = T(-2e4 + i / 3.0), step = (to - from) / last;
        Spline<T> spline{QUADRATIC, {from, to},  {std::vector<T>(last + 1)}, 12, {0, 0}, {from},
                         1,         DF_IC_KNOTS, DF_UNIFORM_PARTITION};
        for (int k = 0; k < last; ++k) spline.ic.push_back(from + (T(k) + T(0.5)) * step);
        // The first form may round the product and the sum, the second rounds once. Either end
        // must be accepted: the check is the DF_OK that build expects.
        for (T end : {T(from + last * step), std::fma(T(last), step, from)}) {
            spline.ic.push_back(end);
            spline.build(0, nullptr);
            spline.ic.pop_back();
        }
    }
}

// Evenly spaced sites may lie as far apart as the number type allows. Those that coincide are no error: values stay,
// and slopes are not finite.
TYPED_TEST(Construction, AnyStep) {
    using T = TypeParam;
    // Five sites from 0 to 4 * far are one far apart. The square of that step overflows, so a
    // formula that passes through it would lose the finite result.
    const T far = std::numeric_limits<T>::max() / 1024;
    for (std::int64_t bc_type : {1, 2, 12, 64}) {
        Spline<T> spline{NATURAL, {0, 4 * far}, {{1, 3, 2, 5, 1}}, bc_type, {0, 0}, {}, 0, 0, DF_UNIFORM_PARTITION};
        EXPECT_TRUE(std::ranges::all_of(spline.build(0, nullptr), [](T c) { return std::isfinite(c); })) << bc_type;
        // Equal ends make the step 0. c[4] is the value at the start of cell 1 and survives; c[5]
        // is its slope, which has no finite value.
        spline.x = {1, 1};
        const std::vector<T> c = spline.build(0, nullptr);
        EXPECT_EQ(c[4], 3);
        EXPECT_FALSE(std::isfinite(c[5])) << bc_type;
    }
}

TYPED_TEST(Construction, PeriodicValuesMustMeet) {
    using T = TypeParam;
    const std::vector<T> x = {0, 1, 2, 3, 4}, good = {1, 2, 0, 1, 1}, bad = {1, 2, 0, 1, 2};
    for (Kind kind : {LINEAR, NATURAL, AKIMA, BESSEL, HYMAN, HERMITE, DEFAULT_CUBIC}) {
        const std::vector<T> ic = kind == HERMITE || kind == DEFAULT_CUBIC ? std::vector<T>(3) : std::vector<T>();
        // The good function comes first, so both functions have to be checked before the first
        // coefficient is written.
        const Spline<T> spline{kind, x, {good, bad}, DF_BC_PERIODIC, {0}, ic};
        const std::vector<T> c = spline.build(0, nullptr, DF_BAD_PERIODIC_VALUES);
        EXPECT_TRUE(std::ranges::all_of(c, [](T value) { return value == -99; })) << "nothing is written, " << kind;
    }
}

// The first failing check decides. Each case spoils one thing more than the case below it.
TYPED_TEST(Construction, Statuses) {
    using T = TypeParam;
    const std::vector<T> x = {0, 1, 2, 3, 4}, y(10), bc(2), ic(6);
    std::vector<T> c(40);
    struct Case {
        Kind kind;
        std::int64_t sites, yhint, order, type, bc_type;
        bool bc;
        std::int64_t ic_type;  // with values unless 0
        std::int32_t status;
    };
    // The linear spline ignores its end condition, so 77 passes. Type 1 lets a natural periodic
    // spline do without bc, while Hermite still answers DF_BAD_BC.
    const Case CASES[] = {
        {LINEAR, 2, 0, 2, 0, 77, true, 0, DF_OK},
        {LINEAR, 5, 0, 1, 0, 0, false, 0, DF_BAD_ORDER},
        {LINEAR, 5, 0, 4, 0, 0, false, 0, DF_BAD_ORDER},
        {NATURAL, 2, 0, 4, 0, 1, false, 0, DF_BAD_NX},
        {NATURAL, 2, 0, 4, 0, 2, false, 0, DF_OK},
        {NATURAL, 5, 0, 4, 0, 0, false, 0, DF_BAD_BC_TYPE},
        {NATURAL, 5, 0, 4, 0, 20, true, 0, DF_BAD_BC_TYPE},
        {NATURAL, 5, 0, 4, 0, 64, false, 0, DF_BAD_BC},
        {NATURAL, 5, 0, 4, 1, 64, false, 0, DF_OK},
        {AKIMA, 4, 0, 4, 0, 0, false, 0, DF_BAD_NX},
        {AKIMA, 5, 0, 4, 0, 0, false, 0, DF_OK},
        {BESSEL, 3, 0, 4, 0, 2, false, 0, DF_BAD_NX},
        {HYMAN, 5, 0, 3, 0, 2, false, 0, DF_BAD_ORDER},
        {HERMITE, 3, 0, 4, 0, 2, false, 0, DF_BAD_IC},
        {HERMITE, 3, 0, 4, 1, 64, false, 1, DF_BAD_BC},
        {DEFAULT_CUBIC, 3, 0, 4, 0, 1, false, 1, DF_BAD_NX},
        {DEFAULT_CUBIC, 4, 0, 4, 0, 1, false, 1, DF_OK},
        {QUADRATIC, 5, 0, 3, 0, 12, true, 0, DF_BAD_BC_TYPE},
        {QUADRATIC, 5, 0, 3, 2, 12, true, 0, DF_BAD_METHOD},
        {QUADRATIC, 5, 0, 3, 1, 12, true, 1, DF_BAD_IC_TYPE},
        {QUADRATIC, 5, 0, 3, 1, 64, true, 8, DF_BAD_BC_TYPE},
    };
    for (const Case& k : CASES) {
        for (int functions : {1, 2}) {
            Task task;
            // Creating and editing the task accept these arguments; what is wrong with them shows
            // when the spline is constructed.
            ASSERT_EQ(Entries<T>::new_task(&task.task, k.sites, x.data(), 0, functions, y.data(), k.yhint, 0), DF_OK);
            ASSERT_EQ(Entries<T>::edit_spline(task, k.order, k.type, k.bc_type, k.bc ? bc.data() : nullptr, k.ic_type,
                                              k.ic_type ? ic.data() : nullptr, c.data(), 0),
                      DF_OK);
            EXPECT_EQ(CONSTRUCT<T>[k.kind](task, 0, 0, nullptr), k.status)
                << "case " << &k - CASES << ", functions " << functions;
        }
    }

    for (auto construct : CONSTRUCT<T>) EXPECT_EQ(construct(nullptr, 0, 0, nullptr), DF_NULL_TASK);
    Task task;
    Entries<T>::new_task(&task.task, 5, x.data(), 0, 0, nullptr, 0, 0);
    // This task has no functions either, yet the method is reported first; with a valid method the
    // next line gets DF_BAD_Y.
    EXPECT_EQ(Entries<T>::linear(task, 0, 1, nullptr), DF_BAD_METHOD);
    EXPECT_EQ(Entries<T>::linear(task, 0, 0, nullptr), DF_BAD_Y);
    Task without_storage;
    Entries<T>::new_task(&without_storage.task, 5, x.data(), 0, 1, y.data(), 0, 0);
    EXPECT_EQ(Entries<T>::linear(without_storage, 0, 0, nullptr), DF_BAD_COEFFICIENTS);
}

}  // namespace
