// How many of a number of trials succeed.
#include "zeb/rng/dist/factorials.hpp"
#include "zeb/rng/dist/inversion.hpp"
#include "zeb/rng/dist/triangle_hat.hpp"

namespace zeb {
namespace {

// `peak` is where the law would have its highest point if it were continuous; the mode is the whole number below.
template <class T> TriangleHat<T> hat_over(T peak, double p, T q, T variance) {
    const T mode = std::trunc(peak);
    TriangleHat<T> hat;
    hat.middle = mode + T(0.5);
    hat.half = std::trunc(T(std::fma(std::sqrt(double(variance)), 2.195, -4.6 * q))) + T(0.5);
    hat.band = T(0.134 + 20.5 / (mode + 15.3));
    const T low = hat.middle - hat.half, high = hat.middle + hat.half;
    const T a = T((peak - low) / std::fma(-double(low), p, double(peak))), b = (high - peak) / (q * high);
    hat.left = T(a * std::fma(0.5, double(a), 1.0));
    hat.right = T(b * std::fma(0.5, double(b), 1.0));
    hat.to_band = T(std::fma(2.0 * hat.half, double(hat.band), double(hat.half)));
    hat.to_left = std::fma(1 / hat.left, hat.band, hat.to_band);
    hat.to_right = std::fma(hat.band, 1 / hat.right, hat.to_left);
    return hat;
}

// The sequences that are known for floats take Stirling's rests with the wrong sign far from the mode, within bounds
// around a normal law. That moves one result in 10,000 at most.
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

// With doubles for many trials. `p` is at most 1/2; mirrored results count the trials that fail.
template <class T>
std::int32_t by_hat(StreamState* stream, std::int32_t n, std::int32_t* r, std::int32_t ntrial, double p,
                    bool mirrored) {
    const T trials = T(ntrial), mean = T(ntrial * p), q = T(1 - p), variance = mean * q;
    const T peak = T(p + mean), mode = std::trunc(peak);
    const TriangleHat<T> hat = hat_over(peak, p, q, variance);
    const T slope = T(std::log(p / q * (1 + (trials - mode)) / (1 + mode)));
    const T zero = mirrored ? trials : 0, sign = mirrored ? -1 : 1;
    return by_rejection<T>(n, r, [=](int m, T* __restrict x) {
        T height[CANDIDATES], d[CANDIDATES], ln[CANDIDATES];
        const std::int32_t status = hat.candidates(stream, m, x, height);
        if (status < 0) return status;
        for (int i = 0; i < m; ++i) {
            const bool possible = (x[i] >= 0) & (x[i] <= trials);
            d[i] = possible ? x[i] - mode : 0;
            height[i] = possible ? height[i] : hat.NEVER;
            ln[i] = slope * d[i];
        }
        divide_by_factorials(m, d, T(1), mode, ln);
        divide_by_factorials(m, d, T(-1), trials - mode, ln);
        if constexpr (std::is_same_v<T, float>) as_known(m, d, mode, trials, variance, ln);
        Math<T>::ln(m, height, height);
        for (int i = 0; i < m; ++i) {
            const T result = sign * x[i] + zero;
            x[i] = height[i] <= ln[i] ? result : T(-1);
        }
        return status;
    });
}

}  // namespace
}  // namespace zeb

std::int32_t _zebiRngBinomial(std::int32_t, StreamState* stream, std::int32_t n, std::int32_t* r, std::int32_t ntrial,
                              double p) {
    using namespace zeb;
    if (n <= 0) return ZEB_OK;
    const bool mirrored = !(p < 0.5);
    const double rare = mirrored ? 1 - p : p;
    if (ntrial * rare >= 30)
        return ntrial < 20000 ? by_hat<float>(stream, n, r, ntrial, rare, mirrored)
                              : by_hat<double>(stream, n, r, ntrial, rare, mirrored);
    const std::int32_t status = by_inversion(
        stream, n, r, [odds = rare / (1 - rare), end = ntrial + 1.0](int k) { return (end - k) / k * odds; });
    if (mirrored && status >= 0) each(n, r, [=](std::int32_t x) { return ntrial - x; });
    return status;
}
