// What an exponential number -ln u leads to: exponential, Gumbel, Weibull, Rayleigh and Laplace numbers.
#include <wex/zeb.h>

#include "zeb/rng/dist/formula.hpp"

namespace zeb {
namespace {

template <class T> std::int32_t exponential(StreamState* stream, std::int32_t n, T* r, T a, T beta) {
    const Quiet quiet(finite_ln<T>);
    return by_formula(stream, n, r, [=](int m, T* x) {
        Math<T>::ln(m, x, x);
        each(m, x, [=](T l) { return at_least(a, std::fma(-beta, l, a)); });
    });
}

template <class T> std::int32_t gumbel(StreamState* stream, std::int32_t n, T* r, T a, T beta) {
    const Quiet quiet(finite_ln<T>);
    return by_formula(stream, n, r, [=](int m, T* x) {
        Math<T>::ln(m, x, x);
        each(m, x, [](T l) { return at_least(T(0), -l); });
        Math<T>::ln(m, x, x);
        each(m, x, [=](T l) { return std::fma(beta, l, a); });
    });
}

// a + beta root(-ln u)
template <class T, class Root>
std::int32_t root_of_exponential(StreamState* stream, std::int32_t n, T* r, T a, T beta, const Root& root) {
    const Quiet quiet(finite_ln<T>);
    return by_formula(stream, n, r, [=](int m, T* x) {
        Math<T>::ln(m, x, x);
        each(m, x, [](T l) { return -l; });
        root(m, x);
        each(m, x, [=](T e) { return at_least(a, std::fma(beta, e, a)); });
    });
}
template <class T> std::int32_t weibull(StreamState* stream, std::int32_t n, T* r, T alpha, T a, T beta) {
    if (alpha == 1) return exponential(stream, n, r, a, beta);
    return root_of_exponential(stream, n, r, a, beta, [=](int m, T* x) { Math<T>::power(m, x, 1 / alpha, x); });
}
template <class T> std::int32_t rayleigh(StreamState* stream, std::int32_t n, T* r, T a, T beta) {
    return root_of_exponential(stream, n, r, a, beta,
                               [](int m, T* x) { each(m, x, [](T e) { return std::sqrt(e); }); });
}

// The second uniform number tells the side.
template <class T> std::int32_t laplace(StreamState* stream, std::int32_t n, T* r, T a, T beta) {
    const Quiet quiet(finite_ln<T>);
    return by_formula_of_two(stream, n, r, [=](int m, T* __restrict x, const T* __restrict side) {
        Math<T>::ln(m, x, x);
        for (int i = 0; i < m; ++i) x[i] = std::fma(side[i] <= T(0.5) ? -beta : beta, x[i], a);
    });
}

}  // namespace
}  // namespace zeb

#define ZEB_ENTRY(t, T)                                                                                               \
    std::int32_t _zeb##t##RngExponential(std::int32_t, StreamState* stream, std::int32_t n, T* r, T a, T beta) {      \
        return zeb::exponential(stream, n, r, a, beta);                                                               \
    }                                                                                                                 \
    std::int32_t _zeb##t##RngGumbel(std::int32_t, StreamState* stream, std::int32_t n, T* r, T a, T beta) {           \
        return zeb::gumbel(stream, n, r, a, beta);                                                                    \
    }                                                                                                                 \
    std::int32_t _zeb##t##RngWeibull(std::int32_t, StreamState* stream, std::int32_t n, T* r, T alpha, T a, T beta) { \
        return zeb::weibull(stream, n, r, alpha, a, beta);                                                            \
    }                                                                                                                 \
    std::int32_t _zeb##t##RngRayleigh(std::int32_t, StreamState* stream, std::int32_t n, T* r, T a, T beta) {         \
        return zeb::rayleigh(stream, n, r, a, beta);                                                                  \
    }                                                                                                                 \
    std::int32_t _zeb##t##RngLaplace(std::int32_t, StreamState* stream, std::int32_t n, T* r, T a, T beta) {          \
        return zeb::laplace(stream, n, r, a, beta);                                                                   \
    }
ZEB_ENTRY(d, double)
ZEB_ENTRY(s, float)
