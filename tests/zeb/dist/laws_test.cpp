// Whether numbers follow their law: a chi-square test of each distribution, with a fixed seed. A new one is a row.
#include <unistd.h>

#include <algorithm>
#include <boost/math/special_functions/beta.hpp>
#include <boost/math/special_functions/gamma.hpp>
#include <cmath>
#include <cstdint>
#include <functional>
#include <numbers>

#include "zeb/dist/fixed_stream.hpp"
#include "zeb/dist/hat_models.hpp"

namespace {

constexpr int N = 1 << 20;

// The chi-square statistic's distance from its mean, in standard deviations.
double excess(const std::vector<double>& counts, const std::vector<double>& expected) {
    double sum = 0;
    for (std::size_t i = 0; i < counts.size(); ++i)
        sum += (counts[i] - expected[i]) * (counts[i] - expected[i]) / expected[i];
    const double freedom = double(counts.size()) - 1;
    return (sum - freedom) / std::sqrt(2 * freedom);
}
constexpr double BOUND = 4.5;

// ---- Real numbers: distribution(x) = P(X <= x) ----

template <class T> struct RealLaw {
    const char* name;
    std::function<std::int32_t(StreamState*, int, T*)> draw;
    std::function<double(double)> distribution;
};
double normal(double x) { return std::erfc((2 - x) / 3 / std::numbers::sqrt2) / 2; }  // average 2, deviation 3

template <class T> RealLaw<T> gamma(const char* name, double shape) {
    return {name, [=](auto s, int n, T* r) { return BOTH(Gamma)(0, s, n, r, shape, 0, 3); },
            [=](double x) { return boost::math::gamma_p(T(shape), x / 3); }};
}
template <class T> RealLaw<T> beta(const char* name, double p, double q) {
    return {name, [=](auto s, int n, T* r) { return BOTH(Beta)(0, s, n, r, p, q, 0, 3); },
            [=](double x) { return boost::math::ibeta(T(p), T(q), std::min(x / 3, 1.)); }};
}

template <class T>
const std::vector<RealLaw<T>> REAL_LAWS = {
    {"Uniform", [](auto s, int n, T* r) { return BOTH(Uniform)(0, s, n, r, 2, 5); },
     [](double x) { return (x - 2) / 3; }},
    {"Normal, one of a pair", [](auto s, int n, T* r) { return BOTH(Gaussian)(0, s, n, r, 2, 3); }, normal},
    {"Normal, both of a pair", [](auto s, int n, T* r) { return BOTH(Gaussian)(1, s, n, r, 2, 3); }, normal},
    {"Normal, inverted", [](auto s, int n, T* r) { return BOTH(Gaussian)(2, s, n, r, 2, 3); }, normal},
    {"Lognormal", [](auto s, int n, T* r) { return BOTH(Lognormal)(0, s, n, r, 2, 3, 1, 5); },
     [](double x) { return normal(std::log((x - 1) / 5)); }},
    {"Cauchy", [](auto s, int n, T* r) { return BOTH(Cauchy)(0, s, n, r, 2, 3); },
     [](double x) { return std::atan((x - 2) / 3) / std::numbers::pi + 0.5; }},
    {"Exponential", [](auto s, int n, T* r) { return BOTH(Exponential)(0, s, n, r, 2, 3); },
     [](double x) { return -std::expm1(-(x - 2) / 3); }},
    {"Weibull", [](auto s, int n, T* r) { return BOTH(Weibull)(0, s, n, r, 0.7, 2, 3); },
     [](double x) { return -std::expm1(-std::pow((x - 2) / 3, 0.7)); }},
    {"Rayleigh", [](auto s, int n, T* r) { return BOTH(Rayleigh)(0, s, n, r, 2, 3); },
     [](double x) { return -std::expm1(-(x - 2) * (x - 2) / 9); }},
    {"Gumbel", [](auto s, int n, T* r) { return BOTH(Gumbel)(0, s, n, r, 2, 3); },
     [](double x) { return -std::expm1(-std::exp((x - 2) / 3)); }},
    {"Laplace", [](auto s, int n, T* r) { return BOTH(Laplace)(0, s, n, r, 2, 3); },
     [](double x) { return x < 2 ? std::exp((x - 2) / 3) / 2 : 1 - std::exp(-(x - 2) / 3) / 2; }},
    gamma<T>("Gamma, a small shape", 0.3),
    gamma<T>("Gamma, below 1", 0.8),
    gamma<T>("Gamma, of 1", 1),
    gamma<T>("Gamma, above 1", 1.2),
    gamma<T>("Gamma, a large shape", 3e5),
    beta<T>("Beta, small shapes", 0.2, 0.6),
    beta<T>("Beta, below 1", 0.4, 0.9),
    beta<T>("Beta, the first below 1", 0.4, 5),
    beta<T>("Beta, the second below 1", 5, 0.7),
    beta<T>("Beta, far apart", 0.4, 1e6),
    beta<T>("Beta, the first 1", 1, 1e6),
    beta<T>("Beta, the second 1", 4, 1),
    beta<T>("Beta, above 1", 3, 1.1),
    beta<T>("Beta, large shapes", 3e4, 3e4),
    beta<T>("Beta, a long tail", 1.5, 1e5),
};

template <class T> void expect_real_laws() {
    constexpr int CELLS = 1000;
    for (const auto& law : REAL_LAWS<T>) {
        std::vector<T> r(N);
        ASSERT_EQ(law.draw(Stream(ZEB_MT19937, {7}), N, r.data()), ZEB_OK) << law.name;
        std::ranges::sort(r);
        std::vector<double> counts;
        for (auto at = r.begin(); counts.size() < CELLS;) {
            const double most = (counts.size() + 1.) / CELLS;
            const auto end = std::partition_point(at, r.end(), [&](T x) { return law.distribution(x) < most; });
            counts.push_back(double(end - at));
            at = end;
        }
        EXPECT_LT(excess(counts, std::vector<double>(CELLS, double(N) / CELLS)), BOUND) << law.name;
    }
}
TEST(Laws, OfDoubles) { expect_real_laws<double>(); }
TEST(Laws, OfFloats) { expect_real_laws<float>(); }

// Most of these numbers are too near 0 or 1 for cells.
template <class T> void expect_tiny_shapes() {
    for (auto [p, q] : {std::pair{0.03, 0.03}, {0.003, 0.003}, {0.01, 0.02}, {1e-15, 1e-15}, {3e-6, 0.96}}) {
        std::vector<T> r(N);
        ASSERT_EQ(BOTH(Beta)(0, Stream(ZEB_MT19937, {7}), N, r.data(), p, q, 0, 1), ZEB_OK);
        for (double x : {1e-35, 1e-10, 0.5}) {
            const double share = boost::math::ibeta(p, q, x);
            EXPECT_NEAR(double(std::ranges::count_if(r, [=](T y) { return y < x; })), N * share,
                        BOUND * std::sqrt(N * share * (1 - share)))
                << p << " " << q << " " << x;
        }
    }
}
TEST(Laws, OfTinyShapes) {
    expect_tiny_shapes<double>();
    expect_tiny_shapes<float>();
}

// Rounding hides a small shape in the sum with a huge one, and small numbers in their difference from 1. A known share
// of the results lies below the average.
template <class T> void expect_below_average(double p, double q, double share) {
    SCOPED_TRACE(testing::Message() << p << " " << q);
    std::vector<T> r(N);
    alarm(20);  // they take milliseconds
    ASSERT_EQ(BOTH(Beta)(0, Stream(ZEB_MT19937, {7}), N, r.data(), p, q, 0, 1), ZEB_OK);
    alarm(0);
    const double average = 1 / (1 + q / p), count = double(std::ranges::count_if(r, [=](T x) { return x < average; }));
    EXPECT_NEAR(count / N, share, BOUND * std::sqrt(share * (1 - share) / N));
}
TEST(Laws, OfHugeShapes) {
    for (auto [p, q] : {std::pair{0.4, 1e17}, {1.5, 1e30}, {1e10, 1e22}}) {
        expect_below_average<double>(p, q, boost::math::gamma_p(p, p));
        expect_below_average<float>(p, q, boost::math::gamma_p(p, p));
    }
    expect_below_average<double>(1e11, 2, boost::math::gamma_q(2, 2));
    expect_below_average<double>(1e17, 1e17, 0.5);
}
TEST(Laws, OfGammaNumbersWithAHugeShape) {
    constexpr double SHAPE = 1e16, DEVIATION = 1e8, SHARE = 0.6827;  // as good as normal
    std::vector<double> r(N);
    ASSERT_EQ(_zebdRngGamma(0, Stream(ZEB_MT19937, {7}), N, r.data(), SHAPE, 0, 1), ZEB_OK);
    const auto within = std::ranges::count_if(r, [](double x) { return std::abs(x - SHAPE) < DEVIATION; });
    EXPECT_NEAR(double(within) / N, SHARE, BOUND * std::sqrt(SHARE * (1 - SHARE) / N));
}

// ---- Whole numbers: probability(k) = P(X = k) for k >= first ----

struct WholeLaw {
    const char* name;
    std::function<std::int32_t(StreamState*, int, std::int32_t*)> draw;
    int first;
    std::function<double(int)> probability;
};
WholeLaw binomial(const char* name, int trials, double p) {
    return {name, [=](auto s, int n, auto* r) { return _zebiRngBinomial(0, s, n, r, trials, p); },
            std::max(0, int(trials * p - 12 * std::sqrt(trials * p * (1 - p)))),
            [=](int k) {
                return k > trials ? 0
                                  : std::exp(ln_choices(trials, k) + k * std::log(p) + (trials - k) * std::log1p(-p));
            }};
}

// How many of `sample` items are marked.
WholeLaw hypergeometric(const char* name, double all, double sample, double marked) {
    const double mean = sample * marked / all, deviation = std::sqrt(mean * (1 - marked / all) * (1 - sample / all));
    return {name, [=](auto s, int n, auto* r) { return _zebiRngHypergeometric(0, s, n, r, all, sample, marked); },
            int(std::max({0., sample + marked - all, mean - 12 * deviation})),
            [=](int k) {
                if (k > std::min(sample, marked)) return 0.;
                return std::exp(ln_choices(marked, k) + ln_choices(all - marked, sample - k) - ln_choices(all, sample));
            }};
}

constexpr int OF_EACH = -1;
WholeLaw poisson(const char* name, double mean, int method = ZEB_POISSON_EXACT) {
    return {name,
            [=](auto s, int n, auto* r) {
                return method == OF_EACH ? _zebiRngPoissonV(0, s, n, r, std::vector<double>(n, mean).data())
                                         : _zebiRngPoisson(method, s, n, r, mean);
            },
            std::max(0, int(mean - 12 * std::sqrt(mean))),
            [=](int k) { return boost::math::gamma_p_derivative(k + 1., mean); }};
}

WholeLaw negative_binomial(const char* name, double a, double p) {
    const double mean = a * (1 - p) / p, deviation = std::sqrt(mean / p);
    return {name, [=](auto s, int n, auto* r) { return _zebiRngNegbinomial(0, s, n, r, a, p); },
            std::max(0, int(mean - 12 * deviation)),
            [=](int k) { return p / (a + k) * boost::math::ibeta_derivative(a, k + 1., p); }};
}

const std::vector<WholeLaw> WHOLE_LAWS = {
    binomial("Few trials", 20, 0.3),
    binomial("Most succeed", 1000, 0.98),
    binomial("Hundreds of trials", 300, 0.5),
    binomial("Thousands of trials", 19999, 0.6),
    binomial("Many trials", 100'000, 0.01),
    binomial("As many trials as can be", INT32_MAX, 0.3),
    hypergeometric("Few items", 60, 35, 20),
    hypergeometric("Few marked items", INT32_MAX, 1'000'000'000, 20),
    hypergeometric("Hundreds of items", 300, 130, 170),
    hypergeometric("Millions of items", 16'000'000, 8'000'000, 7'000'000),
    hypergeometric("As many items as can be", INT32_MAX, 1'500'000'000, 1'000'000'000),
    poisson("Rare", 0.3),
    poisson("Few", 26.9),
    poisson("Dozens", 27),
    poisson("Hundreds", 123.4),
    poisson("Thousands", 29999),
    poisson("Tens of thousands", 1e5),
    poisson("Thousands of millions", 1e9),
    poisson("Rare, from normal numbers", 0.5, ZEB_POISSON_NORMAL),
    poisson("A few, from normal numbers", 3.5, ZEB_POISSON_NORMAL),
    poisson("Dozens, from normal numbers", 90, ZEB_POISSON_NORMAL),
    poisson("Thousands, from normal numbers", 29999, ZEB_POISSON_NORMAL),
    poisson("Thousands of millions, from normal numbers", 1e9, ZEB_POISSON_NORMAL),
    poisson("Rare, with many means", 0.05, OF_EACH),
    poisson("A few, with many means", 3.5, OF_EACH),
    poisson("Hundreds, with many means", 500, OF_EACH),
    negative_binomial("Few failures", 2.5, 0.3),
    negative_binomial("A hundred failures", 1.3, 0.01),
    negative_binomial("Hundreds of failures", 50, 0.2),
    negative_binomial("Tens of thousands of failures", 9999, 0.26),
    negative_binomial("Rare failures", 30'000, 0.95),
    negative_binomial("Hundreds of thousands of failures", 50, 1e-4),
    negative_binomial("A long tail", 2.1, 0.005),
    negative_binomial("A long tail alone", 1, 0.005),
    negative_binomial("Most of it at 0", 0.02, 0.0005),
    {"Uniform", [](auto s, int n, auto* r) { return _zebiRngUniform(0, s, n, r, -5, 12); }, -5,
     [](int k) { return k < 12 ? 1 / 17. : 0; }},
    {"Bernoulli", [](auto s, int n, auto* r) { return _zebiRngBernoulli(0, s, n, r, 0.3); }, 0,
     [](int k) { return k == 0   ? 0.7
                        : k == 1 ? 0.3
                                 : 0; }},
    {"Geometric", [](auto s, int n, auto* r) { return _zebiRngGeometric(0, s, n, r, 0.05); }, 0,
     [](int k) { return 0.05 * std::pow(0.95, k); }},
};

// Neighbouring values share a cell until it expects enough.
TEST(Laws, OfWholeNumbers) {
    constexpr double ENOUGH = 50;
    for (const WholeLaw& law : WHOLE_LAWS) {
        std::vector<std::int32_t> r(N);
        ASSERT_EQ(law.draw(Stream(ZEB_MT19937, {7}), N, r.data()), ZEB_OK) << law.name;
        std::ranges::sort(r);
        EXPECT_GE(r.front(), law.first) << law.name;
        std::vector<double> counts, expected;
        double rest = N, cell = 0;
        auto at = r.begin();
        for (int k = law.first; rest > 2 * ENOUGH && k - law.first < 100'000'000; ++k) {
            cell += N * law.probability(k);
            if (cell < ENOUGH) continue;
            const auto end = std::upper_bound(at, r.end(), k);
            counts.push_back(double(end - at)), expected.push_back(cell);
            at = end, rest -= cell, cell = 0;
        }
        if (rest > 1e-3) counts.push_back(double(r.end() - at)), expected.push_back(rest);
        EXPECT_LT(excess(counts, expected), BOUND) << law.name;
        EXPECT_TRUE(rest > 1e-3 || at == r.end()) << law.name;
    }
}

// Where all of a law lies beyond what results can be, each is the largest.
TEST(Laws, BeyondWhatResultsCanBe) {
    const Stream stream(ZEB_MT19937, {7});
    std::int32_t r[1000];
    const auto expect_largest = [&](std::int32_t status) {
        EXPECT_EQ(status, ZEB_OK);
        EXPECT_THAT(r, testing::Each(INT32_MAX));
        std::ranges::fill(r, 0);
    };
    for (double mean : {3e9, 1e300, double(INFINITY)}) {
        SCOPED_TRACE(mean);
        for (int method : {ZEB_POISSON_EXACT, ZEB_POISSON_NORMAL})
            expect_largest(_zebiRngPoisson(method, stream, 1000, r, mean));
        expect_largest(_zebiRngPoissonV(0, stream, 1000, r, std::vector<double>(1000, mean).data()));
    }
    alarm(20);  // they take microseconds
    for (auto [a, p] : {std::pair{1.5, 1e-15}, {2, 1e-16}, {2.01, 1e-18}, {5, 1e-17}, {1e12, 1e-10}, {1e300, 0.5}}) {
        SCOPED_TRACE(a);
        expect_largest(_zebiRngNegbinomial(0, stream, 1000, r, a, p));
    }
    alarm(0);
}

}  // namespace
