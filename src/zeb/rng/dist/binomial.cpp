// How many of a number of trials succeed.
#include "zeb/rng/dist/factorials.hpp"
#include "zeb/rng/dist/hat.hpp"
#include "zeb/rng/dist/inversion.hpp"

namespace zeb {
namespace {

// Seeds keep the results that are known of them: in floats, far from the mode, those come from Stirling's rests with
// the wrong sign, within bounds around a normal law. That moves one result in 10,000 at most.
void as_known(int m, const float* __restrict d, float mode, float trials, float variance, float* __restrict ln) {
    const float per_variance = 1 / variance, end = std::fma(0.5f, variance, -1.0f);
    for (int i = 0; i < m; ++i) {
        const float x = mode + d[i], distance = std::abs(d[i]), t = distance * per_variance;
        const float normal = -0.5f * distance * t;
        const float error = std::fma(std::fma(1 / 3.f, distance, 0.625f), t, std::fma(1 / 6.f, per_variance, 0.5f)) * t;
        const float known = ln[i] + 2 * (stirling_rest(1 + x) + stirling_rest(1 + (trials - x)));
        const float bounded = std::min(std::max(known, normal - error), normal + error);
        ln[i] = (distance > 20) & (distance < end) ? bounded : ln[i];
    }
}

// The middle of the hat is a triangle that lies below the law, so that all its candidates are right, and a band on top
// of its sides. `p` is at most 1/2; mirrored results count the trials that fail.
template <class T>
std::int32_t many_trials(StreamState* stream, std::int32_t n, std::int32_t* r, std::int32_t ntrial, double p,
                         bool mirrored) {
    const T trials = T(ntrial), mean = T(ntrial * p), q = T(1 - p), variance = mean * q;
    const T peak = T(p + mean), mode = std::trunc(peak), centre = mode + T(0.5);
    const T half = std::trunc(T(std::fma(std::sqrt(double(variance)), 2.195, -4.6 * q))) + T(0.5);
    const T band = T(0.134 + 20.5 / (mode + 15.3)), per_half = 1 / half, per_band = 1 / band;

    Hat<T> hat;
    hat.low = centre - half, hat.high = centre + half;
    const T a = T((peak - hat.low) / std::fma(-double(hat.low), p, double(peak)));
    const T b = (hat.high - peak) / (q * hat.high);
    hat.left = T(a * std::fma(0.5, double(a), 1.0)), hat.right = T(b * std::fma(0.5, double(b), 1.0));
    hat.middle = T(std::fma(2.0 * half, double(band), double(half)));
    hat.to_left = std::fma(1 / hat.left, band, hat.middle);
    hat.to_right = std::fma(band, 1 / hat.right, hat.to_left);
    const auto middle = [=, low = hat.low](T area, T v) {
        const T of_triangle = std::fma(-v, half, centre) + area, of_band = std::fma(area - half, per_band, low);
        const T height = std::fma(-std::abs(centre - of_band), per_half, std::fma(v, band, T(1)));
        const bool sure = area <= half;
        return Candidate<T>{sure ? of_triangle : of_band, sure ? Hat<T>::LEAST : height};
    };

    const FactorialLaw<T, 2> exact({{mode, 1}, {trials - mode, -1}}, p / q);
    const auto ln_ratio = [=](int m, const T* d, T* ln) {
        exact(m, d, ln);
        if constexpr (std::is_same_v<T, float>) as_known(m, d, mode, trials, variance, ln);
    };
    const Law<T> law{mode, trials, mirrored ? trials : 0, mirrored ? T(-1) : T(1)};
    return by_hat(stream, n, r, law, hat, middle, ln_ratio);
}

}  // namespace
}  // namespace zeb

std::int32_t _zebiRngBinomial(std::int32_t, StreamState* stream, std::int32_t n, std::int32_t* r, std::int32_t ntrial,
                              double p) {
    using namespace zeb;
    if (n <= 0) return ZEB_OK;
    const bool mirrored = !(p < 0.5);
    const double rare = mirrored ? 1 - p : p;
    if (ntrial * rare >= 30) {
        // Above that, floats are too coarse.
        const auto draw = ntrial < 20'000 ? many_trials<float> : many_trials<double>;
        return draw(stream, n, r, ntrial, rare, mirrored);
    }
    const std::int32_t status = by_inversion(
        stream, n, r, [odds = rare / (1 - rare), end = ntrial + 1.0](int k) { return (end - k) / k * odds; });
    if (mirrored && status >= 0) each(n, r, [=](std::int32_t x) { return ntrial - x; });
    return status;
}
