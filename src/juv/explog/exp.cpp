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

// Results that may be infinite, or too small for all digits. Both are reported, unless x is infinite itself.
constexpr auto of_any_size = [](auto x, auto& special) {
    using L = std::numeric_limits<typename decltype(x)::element>;
    const auto y = exponential_of_any(x).exact_of_any_size();
    special = (abs(x) <= L::max()) & outside(y, L::min(), L::max());
    return y;
};
constexpr auto out_of_range = [](auto, auto& r) { return r > 1 ? Status::overflow : Status::underflow; };

// e^x - 1 = (s - 1) + s (e^r - 1) with s = 2^k. From -40 down it is -1, and far up e^x. In this order max keeps a NaN.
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
// The same with one rounding after the other. ROUGH is for results with half of the digits.
template <int TERMS, bool ROUGH = false>
constexpr auto fast_minus_1 = [](auto x, auto& special) {
    using V = decltype(x);
    special = x >= ORDINARY<V>;
    const V near = max(V(-40), x);
    const Power<V> p = ROUGH ? rough_exponential(near) : exponential(near);
    const V s = p.power_of_2(), curve = evaluate(EXPONENTIAL<typename V::element, 2, TERMS>, p.r);
    const V rest = ROUGH ? fma(curve, p.r * p.r, p.r) : fma(curve, p.r * p.r, p.low()) + p.r;
    return copysign(fma(s, rest, s - 1), x);
};

}  // namespace

JUV_KERNELS(sExp, 1.192f, 1.206f, 0.8f, kernel<exact, of_any_size, out_of_range, "vsExp">, kernel<fastest>)
JUV_KERNELS(dExp, 2.027f, 2.327f, 1.689f, kernel<exact, of_any_size, out_of_range, "vdExp">,
            kernel<fast, of_any_size, out_of_range, "vdExp">)
JUV_KERNELS(sExpm1, 1.276f, 1.952f, 0.981f, kernel<fast_minus_1<2>, of_any_size, out_of_range, "vsExpm1">,
            kernel<exact_minus_1, of_any_size, out_of_range, "vsExpm1">,
            kernel<fast_minus_1<1, true>, of_any_size, out_of_range, "vsExpm1">)
JUV_KERNELS(dExpm1, 2.54f, 3.748f, 1.934f, kernel<fast_minus_1<6>, of_any_size, out_of_range, "vdExpm1">,
            kernel<exact_minus_1, of_any_size, out_of_range, "vdExpm1">,
            kernel<fast_minus_1<3, true>, of_any_size, out_of_range, "vdExpm1">)

}  // namespace juv
