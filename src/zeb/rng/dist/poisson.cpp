// Poisson numbers of one mean.
#include "zeb/rng/dist/factorials.hpp"
#include "zeb/rng/dist/hat.hpp"
#include "zeb/rng/dist/inversion.hpp"
#include "zeb/rng/dist/normal_poisson.hpp"

namespace zeb {
namespace {

template <class T> std::int32_t large_mean(StreamState* stream, std::int32_t n, std::int32_t* r, double mean) {
    const T mode = T(std::trunc(mean)), spread = T(std::fma(2.195f, std::sqrt(double(mode)), -2.2f));
    const Peak<T> peak{
        .centre = mode + T(0.5), .half = std::trunc(spread) + T(0.5), .band = T(0.133f + 8.56f / (mean + 6.83f))};
    const T left = T((mean - peak.low()) / mean), right = T((peak.high() - mean) / peak.high());
    const T left_height = T(0.109f + 8.25f / (mean + 10.86f));
    const FactorialLaw<T, 1> law({{mode, 1}}, mean);
    return by_hat(stream, n, r, Law<T>{mode, INFINITY}, peak.hat(left, right, left_height), peak.middle(), law);
}

std::int32_t exact(StreamState* stream, std::int32_t n, std::int32_t* r, double mean) {
    if (!(mean >= 27)) return by_inversion(stream, n, r, [=](int k) { return mean / k; });
    if (mean < 30'000) return large_mean<float>(stream, n, r, mean);  // floats are too coarse above
    return large_mean<double>(stream, n, r, std::min(4e9, mean));     // from there on every result is the largest
}

}  // namespace
}  // namespace zeb

std::int32_t _zebiRngPoisson(std::int32_t method, StreamState* stream, std::int32_t n, std::int32_t* r, double lambda) {
    switch (method) {
        case ZEB_POISSON_EXACT:
            return n > 0 ? zeb::exact(stream, n, r, lambda) : ZEB_OK;
        case ZEB_POISSON_NORMAL:
            return zeb::poisson_by_normal(stream, n, r, lambda);
    }
    return ZEB_BAD_METHOD;
}
