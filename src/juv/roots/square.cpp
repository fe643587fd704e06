// Square roots and what is made of them. The processor's own square root is exact and serves all accuracies. What a
// root s of x lacks is (x - s^2) / 2s, for which a rough 1/s will do.
#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"
#include "juv/math/two_part.hpp"
#include "juv/roots/reciprocal_root.hpp"

namespace juv {
namespace {

template <class V> typename V::mask between(V x, typename V::element low, typename V::element high) {
    return (x >= low) & (x < high);
}

constexpr auto root = [](auto x, auto& special) {
    special = x < 0;
    return sqrt(x);
};
constexpr auto no_root = [](auto x, auto& r) {
    r = (x - x) / (x - x);
    return Status::domain;
};

// An estimate y becomes y (1 - e)^(-1/2) with e = 1 - x y^2, exactly.
template <int TERMS>
constexpr auto inverse_root = [](auto x, auto& special) {
    using V = decltype(x);
    using L = std::numeric_limits<typename V::element>;
    special = ~between(x, L::min(), L::infinity());
    const V y = reciprocal_root<TERMS>(x);
    const TwoPart<V> product = two_product(x, y);
    const V e = fnma(product.lo, y, fnma(product.hi, y, V(1)));
    return fma(y * e, fma(e, V(0.375), V(0.5)), y);
};
template <int TERMS>
constexpr auto fast_inverse_root = [](auto x, auto& special) {
    using L = std::numeric_limits<typename decltype(x)::element>;
    special = ~between(x, L::min(), L::infinity());
    return reciprocal_root<TERMS>(x);
};
constexpr auto any_inverse_root = [](auto x, auto& r) {
    r = x == 0 ? 1 / x : decltype(x)(1 / std::sqrt((long double)x));
    return x < 0 ? Status::domain : x == 0 ? Status::singularity : Status::ok;
};

// Where a^2 + b^2 and what its squares round away stay within the range.
template <class V> typename V::mask has_squares(V a, V b) {
    using T = typename V::element;
    return between(max(abs(a), abs(b)), sizeof(T) == 8 ? T(0x1p-450) : T(0x1p-45),
                   sizeof(T) == 8 ? T(0x1p511) : T(0x1p63));
}
constexpr auto hypotenuse = [](auto a, auto b, auto& special) {
    using V = decltype(a);
    special = ~has_squares(a, b);
    const TwoPart<V> x = two_product(a, a), y = two_product(b, b), sum = fast_two_sum(max(x.hi, y.hi), min(x.hi, y.hi));
    const V s = sqrt(sum.hi), missing = fnma(s, s, sum.hi) + (sum.lo + (x.lo + y.lo));
    return fma(missing, estimated_reciprocal_root(sum.hi) * 0.5, s);
};
constexpr auto plain_hypotenuse = [](vf a, vf b, mf& special) {
    special = ~has_squares(a, b);
    return sqrt(fma(a, a, b * b));
};
constexpr auto fast_hypotenuse = [](vd a, vd b, md& special) {
    special = ~has_squares(a, b);
    const vd sum = fma(a, a, b * b);
    return sum * reciprocal_root<6>(sum);
};
constexpr auto any_hypotenuse = [](auto a, auto b, auto& r) {
    r = std::hypot(a, b);
    return Status::ok;
};

// x sqrt(x), and what the root rounds away.
constexpr auto three_halves = [](auto x, auto& special) {
    using V = decltype(x);
    using T = typename V::element;
    // Below, what the root rounds away would be subnormal.
    special = ~between(x, sizeof(T) == 8 ? T(0x1p-640) : T(0x1p-64), std::numeric_limits<T>::infinity());
    const V s = sqrt(x);
    return fma(x, s, fnma(s, s, x) * (x * (estimated_reciprocal_root(x) * 0.5)));
};
constexpr auto plain_three_halves = [](auto x, auto& special) {
    special = x < 0;
    return x * sqrt(x);
};
constexpr auto any_three_halves = [](auto x, auto& r) {
    r = decltype(x)(x * std::sqrt((long double)x));
    return x < 0 ? Status::domain : Status::ok;
};

}  // namespace

JUV_KERNELS(sSqrt, 0.635f, 0.79f, 0.633f, kernel<root, no_root, "vsSqrt">)
JUV_KERNELS(dSqrt, 1.428f, 1.795f, 1.031f, kernel<root, no_root, "vdSqrt">)
JUV_KERNELS(sInvSqrt, 0.563f, 0.563f, 0.563f, kernel<inverse_root<4>, any_inverse_root, "vsInvSqrt">,
            kernel<fast_inverse_root<2>, any_inverse_root, "vsInvSqrt">)
JUV_KERNELS(dInvSqrt, 1.333f, 1.547f, 0.949f, kernel<inverse_root<4>, any_inverse_root, "vdInvSqrt">,
            kernel<fast_inverse_root<6>, any_inverse_root, "vdInvSqrt">)
JUV_KERNELS(sHypot, 0.762f, 1.333f, 0.664f, kernel<plain_hypotenuse, any_hypotenuse, "vsHypot">,
            kernel<hypotenuse, any_hypotenuse, "vsHypot">, kernel<plain_hypotenuse, any_hypotenuse, "vsHypot">)
JUV_KERNELS(dHypot, 1.402f, 2.239f, 1.179f, kernel<hypotenuse, any_hypotenuse, "vdHypot">,
            kernel<fast_hypotenuse, any_hypotenuse, "vdHypot">)
JUV_KERNELS(sPow3o2, 0.721f, 0.914f, 0.721f, kernel<plain_three_halves, any_three_halves, "vsPow3o2">,
            kernel<three_halves, any_three_halves, "vsPow3o2">,
            kernel<plain_three_halves, any_three_halves, "vsPow3o2">)
JUV_KERNELS(dPow3o2, 1.489f, 1.94f, 1.166f, kernel<plain_three_halves, any_three_halves, "vdPow3o2">,
            kernel<three_halves, any_three_halves, "vdPow3o2">,
            kernel<plain_three_halves, any_three_halves, "vdPow3o2">)

}  // namespace juv
