// Poisson numbers made of normal ones: a polynomial bends their law to Poisson's, and whole parts are the results.
// Below a mean of 1, or of 1/16 where each number has a mean of its own, a few sums are inverted instead.
#include "zeb/rng/dist/normal_poisson.hpp"

#include <bit>
#include <cstdlib>
#include <iterator>
#include <numbers>

#include "zeb/rng/dist/formula.hpp"
#include "zeb/rng/dist/normal_poisson_tables.hpp"

namespace zeb {
namespace {

constexpr int BLOCK = 1024;

// Whole parts from 0 up. What isn't a number comes from an infinite mean.
template <class T> std::int32_t whole(T x) { return std::int32_t(std::min(LARGEST<T>, at_least(T(0), x))); }

double at(const Cubic& c, double t) { return std::fma(std::fma(std::fma(c[3], t, c[2]), t, c[1]), t, c[0]); }

// offset + scale z (a + b z + c z^2 + d z^3)
template <class T> T bent(T z, T offset, T scale, T a, T b, T c, T d) {
    return std::fma(std::fma(z, std::fma(std::fma(d, z, c), z, b), a), z * scale, offset);
}

// results(m, z, r) makes m results of as many normal numbers.
template <class Results>
std::int32_t from_normal(StreamState* stream, std::int32_t n, std::int32_t* r, float a, float sigma,
                         const Results& results) {
    return by_blocks<BLOCK>(n, r, [=](int m, std::int32_t* x) {
        float z[BLOCK];
        const std::int32_t status = _zebsRngGaussian(ZEB_GAUSSIAN_ICDF, stream, m, z, a, sigma);
        if (status >= 0) results(m, z, x);
        return status;
    });
}

// The series of e^mean: sums[k] = 1 + mean + ... + mean^k / k! A result is the least k whose sum reaches a uniform
// share of the last one.
struct Series {
    float sums[11];

    explicit Series(double mean) {
        double sum = 0, term = 1;
        for (int k = 0; k < 11; ++k) sums[k] = float(sum += term), term *= mean / (k + 1);
    }
    std::int32_t result(float share) const {
        std::int32_t k = 0;
        for (const float sum : sums) k += sum < share;
        return k;
    }
};

std::int32_t below_1(StreamState* stream, std::int32_t n, std::int32_t* r, double mean) {
    const Series series(mean);
    return by_blocks<BLOCK>(n, r, [=](int m, std::int32_t* x) {
        float share[BLOCK];
        const std::int32_t status = uniform(stream, m, share, 0.0f, series.sums[10]);
        for (int i = 0; i < m && status >= 0; ++i) x[i] = series.result(share[i]);
        return status;
    });
}

std::int32_t below_100(StreamState* stream, std::int32_t n, std::int32_t* r, float mean) {
    const int exponent = std::ilogb(mean);
    const double t = std::ldexp(mean, -exponent) - 1;
    const auto& [shift, scale, factors] = BENDS[exponent];
    const float offset = float(1 + shift[0] + std::fma(shift[2], t, shift[1]) * t);
    return from_normal(stream, n, r, 0, 1,
                       [=, scale = float(at(scale, t)), a = float(at(factors[0], t)), b = float(at(factors[1], t)),
                        c = float(at(factors[2], t)), d = float(at(factors[3], t))](int m, float* z, auto* x) {
                           for (int i = 0; i < m; ++i) x[i] = whole(bent(z[i], offset, scale, a, b, c, d));
                       });
}

// x + 1 + a d + b d^2 + c d^3, where d is the distance of a normal x from its average. All coefficients are series in
// 1 / mean, fitted like those of the tables. T = double for large means, of which floats don't tell all whole numbers.
template <class T> std::int32_t above_100(StreamState* stream, std::int32_t n, std::int32_t* r, double mean) {
    const double w = 1 / mean;
    const auto series = [=](double a, double b, double c, double d, double e = 0) {
        return ((((e * w + d) * w + c) * w + b) * w + a);
    };
    const T average = T(mean + series(-0.6666957198, -0.01941020862, -0.001288719308, 0.001645153709));
    const T sigma = T(std::sqrt(mean + series(-0.05580667628, -0.000975814817, -0.005534854444, 0.00519830812)));
    const T a =
        T(w * series(0.00774710541609, -0.443911391797447, 2.29098262740971, -3.85841212878712, 2.02847035732762));
    const T b =
        T(w * series(0.168577008904505, 0.0472242348292688, -0.228162379800275, 0.358642226989579, -0.185436433294704));
    const T c = T(w * series(-0.0001145865551857, -0.0126559989233446, 0.0232257954288354, -0.0291113093667918,
                             0.014389264627966));
    constexpr bool FLOATS = std::is_same_v<T, float>;
    return from_normal(stream, n, r, FLOATS ? float(average) : 0, FLOATS ? float(sigma) : 1,
                       [=](int m, float* z, std::int32_t* x) {
                           for (int i = 0; i < m; ++i) {
                               const T d = FLOATS ? T(z[i]) - average : sigma * T(z[i]);
                               x[i] = whole(std::fma(d, std::fma(std::fma(c, d, b), d, a), average + d + 1));
                           }
                       });
}

// ---- A mean for each number ----

std::int32_t bent_for(double mean, double z) {
    constexpr std::uint64_t FRACTION = (1ull << 52) - 1, ONE = 1023ull << 52;
    const auto bits = std::bit_cast<std::uint64_t>(mean);
    const auto row = std::clamp<std::int64_t>(std::int64_t(bits >> 52) - 1019, 0, std::size(BENDS_OF_EACH) - 1);
    const double t = std::bit_cast<double>((bits & FRACTION) | ONE) - 1;
    const auto& [shift, widening, factors] = BENDS_OF_EACH[row];
    const double offset = std::fma(t, shift[1], 1) + (mean + shift[0]);
    const double scale = std::fma(t, widening[1], std::sqrt(mean) + widening[0]);
    return whole(bent(z, offset, scale, at(factors[0], t), at(factors[1], t), at(factors[2], t), at(factors[3], t)));
}

// As Series::result, for a mean below 1/16.
std::int32_t inverted(double mean, double share) {
    const double whole = 1 + mean * (1 + mean / 2 * (1 + mean / 3 * (1 + mean / 4 * (1 + mean / 5))));
    const float target = float(whole * share);
    std::int32_t k = 0;
    for (double sum = 1, term = 1; float(sum) < target && term > 1e-10; sum += term) term *= mean / ++k;
    return k;
}

}  // namespace

std::int32_t poisson_by_normal(StreamState* stream, std::int32_t n, std::int32_t* r, double mean) {
    if (!(mean >= 1)) return below_1(stream, n, r, mean);
    if (mean < 100) return below_100(stream, n, r, float(mean));
    return (mean < 30'000 ? above_100<float> : above_100<double>)(stream, n, r, mean);
}

}  // namespace zeb

std::int32_t _zebiRngPoissonV(std::int32_t, StreamState* stream, std::int32_t n, std::int32_t* r,
                              const double* lambda) {
    using namespace zeb;
    return from_normal(stream, n, r, 0, 1, [=](int m, float* z, std::int32_t* x) {
        const double* const mean = lambda + (x - r);
        for (int i = 0; i < m; ++i) x[i] = bent_for(mean[i], z[i]);
        const auto small = [](double l) { return !(l >= 1 / 16.); };
        if (std::none_of(mean, mean + m, small)) return;
        // |erf(z / sqrt(2))| is uniform when z is normal.
        each(m, z, [](float y) { return y * (1 / std::numbers::sqrt2_v<float>); });
        _juvsErf_21(m, z, z);
        for (int i = 0; i < m; ++i)
            if (small(mean[i])) x[i] = inverted(mean[i], std::abs(z[i]));
    });
}
