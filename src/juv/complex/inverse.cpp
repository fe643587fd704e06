// Inverse trigonometric and hyperbolic functions of complex numbers.
//
// Arcsine and arccosine come from two roots, a + ib = sqrt(1 + z) and c + id = sqrt(1 - conj z). For x, y >= 0,
//
//   arcsin z = arctan(x / (a c + b d)) + i l
//   arccos z = 2 arctan(c / a) - i l             l = ln(1 + b (b + c) + d (d + a))
//
// All these terms are positive: nothing cancels.
#include "juv/complex/kernels.hpp"
#include "juv/explog/logarithm.hpp"
#include "juv/inverse/arctangent.hpp"

namespace juv {
namespace {

// ln(1 + x) for x >= 0, and the angle of (x, y) for y >= 0.
inline vd logarithm_1p(vd x) {
    const Exact sum = fast_two_sum(vd(1), x);
    const Reduced<vd> y(sum.hi);
    return fast_logarithm<NATURAL, 6>(y, y.r + y.gain(sum.lo));
}
inline vd logarithm_1p(Exact x) {
    const Exact sum = fast_two_sum(vd(1), x.hi);
    const Reduced<vd> y(sum.hi);
    return exact_logarithm<NATURAL>(y, y.gain(sum.lo + x.lo));
}
inline vd angle(vd y, vd x) {
    md unneeded;
    return angle_of<3, false>(y, x, unneeded);
}
inline vd angle(Exact y, Exact x) {
    const Exact sum = angle_in_parts(y, x);
    return sum.hi + sum.lo;
}

// sqrt(x + iy) for x, y >= 0 has the parts sqrt(s / 2) and y / sqrt(2 s), s = |x + iy| + x.
template <class F> struct ComplexRoot {
    F longer, shorter;
    ComplexRoot(F x, vd y) {
        const auto [root, inverse] = root_of((root_of(x * x + multiply<F>(y, y)).root + x) * 0.5);
        longer = root;
        shorter = quotient(multiply<F>(y, 0.5), root, inverse);
    }
};

template <bool COSINE>
constexpr auto arcsine = []<Accuracy A, bool RARE>(Variant<A, RARE>, vz z, md& special) {
    using F = Factor<A>;
    const vd x = abs(z.re), y = abs(z.im);
    const md outer = x > 1;
    special = beyond_products(z);
    const F left = add<F>(1, -x);
    const ComplexRoot<F> sum(add<F>(1, x), y), difference(select(outer, -left, left), y);
    const F a = sum.longer, b = sum.shorter, c = select(outer, difference.shorter, difference.longer),
            d = select(outer, difference.longer, difference.shorter);
    const vd size = logarithm_1p(b * (b + c) + d * (d + a));
    if constexpr (COSINE) {
        const md negative = z.re < 0;
        return vz{2 * angle(select(negative, a, c), select(negative, c, a)), copysign(size, -z.im)};
    } else {
        return vz{copysign(angle(multiply<F>(x, 1), a * c + b * d), z.re), copysign(size, z.im)};
    }
};
constexpr auto inverse_hyperbolic_cosine = [](auto variant, vz z, md& special) {
    const vz w = arcsine<true>(variant, z, special);
    return vz{abs(w.im), copysign(w.re, z.im)};
};

// artanh z = ln(1 + 4x / |1 - z|^2) / 4 + i arctan(2y / (1 - |z|^2)) / 2 for x >= 0
constexpr auto inverse_hyperbolic_tangent = []<Accuracy A, bool RARE>(Variant<A, RARE>, vz z, md& special) {
    using F = Factor<A>;
    const vd x = abs(z.re), y = abs(z.im);
    special = beyond_products(z) | ((x == 1) & (y == 0));
    const F left = add<F>(1, -x), square = multiply<F>(y, y);
    const vd re = logarithm_1p(multiply<F>(x, 4) / (left * left + square)) * 0.25;
    const vd im = angle(multiply<F>(y, 2), left * add<F>(1, x) + -square) * 0.5;
    return vz{copysign(re, z.re), copysign(im, z.im)};
};

template <auto f, auto g, class T> void inverse(std::int32_t n, const std::complex<T>* a, std::complex<T>* r) {
    constexpr auto any = scalar::silent<g>;  // without a name, since it reports nothing
    if constexpr (sizeof(T) == 8)
        kernel<variant<f, HIGH, false>, any, "", KeepSubnormals>(n, a, r);
    else
        kernel<in_double_precision<variant<f, SINGLE, false>>, any, "", KeepSubnormals>(n, a, r);
}

}  // namespace

JUV_COMPLEX_KERNEL(Asin, 2456.7981f, 2429.868f, inverse<arcsine<false>, scalar::asin>)
JUV_COMPLEX_KERNEL(Acos, 2249.2129f, 2233.476f, inverse<arcsine<true>, scalar::acos>)
JUV_COMPLEX_KERNEL(Atan, 1423.488f, 1395.205f, inverse<of_iz_by_i<inverse_hyperbolic_tangent>, scalar::atan>)
JUV_COMPLEX_KERNEL(Asinh, 2318.4551f, 2304.325f, inverse<of_iz_by_i<arcsine<false>>, scalar::asinh>)
JUV_COMPLEX_KERNEL(Acosh, 2240.7661f, 2225.343f, inverse<inverse_hyperbolic_cosine, scalar::acosh>)
JUV_COMPLEX_KERNEL(Atanh, 1377.774f, 1356.915f, inverse<inverse_hyperbolic_tangent, scalar::atanh>)

}  // namespace juv
