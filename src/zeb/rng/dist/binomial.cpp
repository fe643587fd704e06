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

// `p` is at most 1/2; mirrored results count the trials that fail.
template <class T>
std::int32_t many_trials(StreamState* stream, std::int32_t n, std::int32_t* r, std::int32_t ntrial, double p,
                         bool mirrored) {
    const T trials = T(ntrial), mean = T(ntrial * p), q = T(1 - p), variance = mean * q;
    const T top = T(p + mean), mode = std::trunc(top);
    const Peak<T> peak{.centre = mode + T(0.5),
                       .half = std::trunc(T(std::fma(std::sqrt(double(variance)), 2.195, -4.6 * q))) + T(0.5),
                       .band = T(0.134 + 20.5 / (mode + 15.3))};
    const T low = peak.low(), high = peak.high();
    const T left = T((top - low) / std::fma(-double(low), p, double(top))), right = (high - top) / (q * high);

    const FactorialLaw<T, 2> exact({{mode, 1}, {trials - mode, -1}}, p / q);
    const auto ln_ratio = [=](int m, const T* d, T* ln) {
        exact(m, d, ln);
        if constexpr (std::is_same_v<T, float>) as_known(m, d, mode, trials, variance, ln);
    };
    const Law<T> law{mode, trials, mirrored ? trials : 0, mirrored ? T(-1) : T(1)};
    return by_hat(stream, n, r, law, peak.hat(left, right, peak.band), peak.middle(), ln_ratio);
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
