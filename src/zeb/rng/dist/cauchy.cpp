// Cauchy numbers.
#include <numbers>

#include "zeb/rng/dist/formula.hpp"

namespace zeb {
namespace {

template <class T> std::int32_t cauchy(StreamState* stream, std::int32_t n, T* r, T a, T beta) {
    constexpr T END = std::numbers::pi_v<T> / 2;
    const NoFlushing subnormals;
    return by_formula(
        stream, n, r,
        [=](int m, T* x) {
            Math<T>::tan(m, x, x);
            each(m, x, [=](T t) { return std::fma(beta, t, a); });
        },
        -END, END);
}

}  // namespace
}  // namespace zeb

std::int32_t _zebdRngCauchy(std::int32_t, StreamState* stream, std::int32_t n, double* r, double a, double beta) {
    return zeb::cauchy(stream, n, r, a, beta);
}
std::int32_t _zebsRngCauchy(std::int32_t, StreamState* stream, std::int32_t n, float* r, float a, float beta) {
    return zeb::cauchy(stream, n, r, a, beta);
}
