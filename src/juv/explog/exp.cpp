// e^x and e^x - 1.
#include "frame/dispatch.hpp"
#include "juv/explog/exponential.hpp"
#include "juv/kernel.hpp"

namespace juv {
namespace {

// Below this magnitude every result is a normal number.
template <class V>
constexpr auto ORDINARY = typename V::element((std::numeric_limits<typename V::element>::max_exponent - 3) * LN2);

constexpr auto exact = [](auto x, auto& special) {
    special = abs(x) >= ORDINARY<decltype(x)>;
    return exponential(x).exact();
};
constexpr auto fast = [](vd x, md& special) {
    special = abs(x) >= ORDINARY<vd>;
    return rough_exponential(x).fast();
};
// Takes arguments of any size and reports nothing. Results below the normal range are 0.
constexpr auto fastest = [](vf x) {
    constexpr float LEAST = float((std::numeric_limits<float>::min_exponent - 1) * LN2);
    const vf y = rough_exponential(min(vf(100), x)).fast_of_any_size();  // in this order min keeps a NaN
    return select(x < LEAST, 0, y);
};

// Where the result is 0 the standard library takes ten times as long, and tails of distributions are full of zeros.
constexpr auto large = [](auto x, auto& r) {
    using L = std::numeric_limits<decltype(x)>;
    constexpr auto LAST = (L::min_exponent - L::digits - 1) * LN2;  // half of the least subnormal number
    r = x < decltype(x)(LAST) ? 0 : std::exp(x);
    if (!std::isfinite(x)) return Status::ok;
    return r == L::infinity() ? Status::overflow : r < L::min() ? Status::underflow : Status::ok;
};

// e^x - 1 = (s - 1) + s (e^r - 1) with s = 2^k. From -40 down it is -1; in this order max keeps a NaN.
constexpr auto exact_minus_1 = [](auto x, auto& special) {
    using V = decltype(x);
    using T = typename V::element;
    constexpr int TERMS = sizeof(T) == 8 ? 7 : 3;
    special = x >= ORDINARY<V>;
    const Power<V> p = exponential(max(V(-40), x));
    const V s = p.power_of_2(), curve = evaluate(EXPONENTIAL<T, 2, TERMS>, p.r);
    const TwoPart<V> difference = two_sum(s, V(-1)), sum = add_product(difference.hi, p.r, s);
    const V low = p.low(), rest = fma(curve, p.r * p.r, fma(low, p.r, low + p.tail));
    return copysign(sum.hi + (fma(s, rest, difference.lo) + sum.lo), x);
};
template <int TERMS>
constexpr auto good_minus_1 = [](auto x, auto& special) {
    using V = decltype(x);
    special = x >= ORDINARY<V>;
    const Power<V> p = exponential(max(V(-40), x));
    const V s = p.power_of_2(), curve = evaluate(EXPONENTIAL<typename V::element, 2, TERMS>, p.r);
    return copysign(fma(s, fma(curve, p.r * p.r, p.low()) + p.r, s - 1), x);
};
template <int TERMS>
constexpr auto fast_minus_1 = [](auto x, auto& special) {
    using V = decltype(x);
    special = x >= ORDINARY<V>;
    const Power<V> p = rough_exponential(max(V(-40), x));
    const V s = p.power_of_2(), curve = evaluate(EXPONENTIAL<typename V::element, 2, TERMS>, p.r);
    return copysign(fma(s, fma(curve, p.r * p.r, p.r), s - 1), x);
};

}  // namespace

JUV_KERNELS(sExp, 1.192f, 1.206f, 0.8f, kernel<exact, large, "vsExp">, kernel<fastest>)
JUV_KERNELS(dExp, 2.027f, 2.327f, 1.689f, kernel<exact, large, "vdExp">, kernel<fast, large, "vdExp">)
JUV_KERNELS(sExpm1, 1.276f, 1.952f, 0.981f, kernel<good_minus_1<2>, large, "vsExpm1">,
            kernel<exact_minus_1, large, "vsExpm1">, kernel<fast_minus_1<1>, large, "vsExpm1">)
JUV_KERNELS(dExpm1, 2.54f, 3.748f, 1.934f, kernel<good_minus_1<6>, large, "vdExpm1">,
            kernel<exact_minus_1, large, "vdExpm1">, kernel<fast_minus_1<3>, large, "vdExpm1">)

}  // namespace juv
