// Inverse trigonometric and hyperbolic functions of complex numbers.
//
// Arcsine and arccosine come from two roots, a + ib = sqrt(1 + z) and c + id = sqrt(1 - conj z). For x, y >= 0,
//
//   arcsin z = arctan(x / (a c + b d)) + i l
//   arccos z = 2 arctan(c / a) - i l             l = ln(1 + b (b + c) + d (d + a))
//
// All these terms are positive: nothing cancels. Kahan (1987) has l = arsinh(a d + b c); e^l follows from
// cosh l = (|1 + z| + |1 - z|) / 2 = (a^2 + b^2 + c^2 + d^2) / 2 and a^2 + c^2 = 2 + b^2 + d^2.
#include <numbers>

#include "juv/complex/kernels.hpp"
#include "juv/explog/logarithm.hpp"
#include "juv/inverse/arctangent.hpp"

namespace juv {
namespace {

// ln(1 + x) for x >= 0, and the angle of (x, y) for y >= 0.
inline vd logarithm_1p(vd x) {
    const OnePlus y(x);
    return fast_logarithm<NATURAL, 6>(y.reduced, y.reduced.r + y.tail);
}
inline vd logarithm_1p(Exact x) {
    const OnePlus y(x.hi, x.lo);
    return exact_logarithm<NATURAL>(y.reduced, y.tail);
}
inline vd angle(vd y, vd x) {
    md unneeded;
    return angle_of<3, false>(y, x, unneeded);
}
inline vd angle(Exact y, Exact x) {
    const Exact sum = angle_in_parts(y, x);
    return sum.hi + sum.lo;
}

inline vd leading(vd x) { return x; }
inline vd leading(Exact x) { return x.hi; }

// The root of x from that of its leading part. It takes 1 / (2 root) within a few percent.
inline vd complete_root(vd, vd root, vd) { return root; }
inline Exact complete_root(Exact x, vd root, vd half_inverse) {
    return fast_two_sum(root, (fnma(root, root, x.hi) + x.lo) * half_inverse);
}

// sqrt(x + iy) for x, y >= 0 has the parts sqrt(s / 2) and y / sqrt(2 s), s = |x + iy| + x. Beside so many other steps
// the processor's own roots cost the least.
template <class F> struct ComplexRoot {
    F longer, shorter;
    ComplexRoot(F x, vd y) {
        const F square = x * x + multiply<F>(y, y);
        const vd size = sqrt(leading(square));
        const F half = (complete_root(square, size, guess_inverse<1>(size)) + x) * 0.5;
        const vd root = sqrt(leading(half)), inverse = 1 / max(root, vd(0x1p-500));  // finite for 0 too
        longer = complete_root(half, root, inverse * 0.5);
        shorter = quotient(multiply<F>(y, 0.5), longer, inverse);
    }
};

// The formulas below multiply parts with each other. Those below 2^-450, too small for that, are raised by a power of 4
// to some 2^-160. There their squares still vanish beside all that they are added to, so they enter results as before:
// as a factor, as its root at a branch point, or not at all. The result gets its share of the power back.
struct Raised {
    vd part, power;  // the number is part * 4^power

    explicit Raised(vd x) {
        const md tiny = (abs(x) < 0x1p-450) & (abs(x) > 0);
        power = select(tiny, floor(getexp(x) * 0.5) + 80, vd(0));
        part = scale(x, power * -2);
    }
    vd lower(vd f) const { return scale(f, power * 2); }
    // The same where a < b. Where a = b, f is a root.
    vd lower(vd f, vd a, vd b) const { return scale(f, select(a < b, power * 2, select(a == b, power, vd(0)))); }
};

template <bool COSINE, Accuracy A> vz ordinary_arcsine(vz z, md& special) {
    using F = Factor<A>;
    if constexpr (A == HA) {
        special = beyond_products(z);
        z = select(special, {0, 0}, z);  // subnormal products would take their time
    } else {
        special = not_finite(z);
    }
    const vd x = abs(z.re), y = abs(z.im);
    const md outer = x > 1;
    const F left = add<F>(1, -x);
    const ComplexRoot<F> sum(add<F>(1, x), y), difference(select(outer, -left, left), y);
    const F a = sum.longer, b = sum.shorter, c = select(outer, difference.shorter, difference.longer),
            d = select(outer, difference.longer, difference.shorter);
    const vd size = logarithm_1p(b * (b + c) + d * (d + a));
    if constexpr (COSINE) {
        const md negative = z.re < 0;
        return {2 * angle(select(negative, a, c), select(negative, c, a)), copysign(size, -z.im)};
    } else {
        return {copysign(angle(multiply<F>(x, 1), a * c + b * d), z.re), copysign(size, z.im)};
    }
}
template <bool COSINE>
constexpr auto arcsine = []<Accuracy A, bool RARE>(Variant<A, RARE>, vz z, md& special) {
    if constexpr (!RARE) return ordinary_arcsine<COSINE, A>(z, special);
    const Raised x(z.re), y(z.im);
    const vz r = ordinary_arcsine<COSINE, A>({x.part, y.part}, special);
    return vz{COSINE ? y.lower(r.re, 1, z.re) : x.lower(r.re), y.lower(r.im, abs(z.re), 1)};
};
constexpr auto inverse_hyperbolic_cosine = [](auto variant, vz z, md& special) {
    const vz w = arcsine<true>(variant, z, special);
    return vz{abs(w.im), copysign(w.re, z.im)};
};

// artanh z = ln(1 + 4x / d) / 4 + i arctan(2y / (1 - |z|^2)) / 2 for x >= 0, with d = |1 - z|^2. The same d gives
// 1 - |z|^2 = 2 (1 - x) - d.
template <Accuracy A> vz ordinary_artanh(vz z, md& special) {
    using F = Factor<A>;
    const vd x = abs(z.re), y = abs(z.im);
    const F left = add<F>(1, -x), distance = left * left + multiply<F>(y, y);
    special = not_positive(leading(distance));  // poles, infinities and NaNs
    if constexpr (A == HA) special = special | beyond_products(z);
    const vd re = logarithm_1p(multiply<F>(x, 4) / distance) * 0.25;
    const vd im = angle(multiply<F>(y, 2), left * 2 + -distance) * 0.5;
    return {copysign(re, z.re), copysign(im, z.im)};
}
constexpr auto inverse_hyperbolic_tangent = []<Accuracy A, bool RARE>(Variant<A, RARE>, vz z, md& special) {
    if constexpr (!RARE) return ordinary_artanh<A>(z, special);
    const Raised x(z.re), y(z.im);
    const vz r = ordinary_artanh<A>({x.part, y.part}, special);
    const vz elsewhere{x.lower(r.re), y.lower(r.im, abs(z.re), 1)};
    // At the branch points the real part is ln(2 / |y|) / 2, which is infinite at the poles.
    const md point = abs(z.re) == 1, pole = point & (z.im == 0);
    special = special & ~pole;
    const vd finite = fnma(y.power, vd(std::numbers::ln2), abs(r.re));
    const vd re = copysign(select(pole, vd(std::numeric_limits<double>::infinity()), finite), z.re);
    return select(point, {re, select(pole, z.im, r.im)}, elsewhere);
};

}  // namespace

JUV_COMPLEX_KERNEL(Asin, 2456.7981f, 2429.868f, complex_kernel<arcsine<false>, scalar::silent<scalar::asin>, "Asin">)
JUV_COMPLEX_KERNEL(Acos, 2249.2129f, 2233.476f, complex_kernel<arcsine<true>, scalar::silent<scalar::acos>, "Acos">)
JUV_COMPLEX_KERNEL(
    Atan, 1423.488f, 1395.205f,
    complex_kernel<of_iz_by_i<inverse_hyperbolic_tangent>, scalar::silent<scalar::atan, scalar::REAL>, "Atan">)
JUV_COMPLEX_KERNEL(Asinh, 2318.4551f, 2304.325f,
                   complex_kernel<of_iz_by_i<arcsine<false>>, scalar::silent<scalar::asinh, scalar::REAL>, "Asinh">)
JUV_COMPLEX_KERNEL(Acosh, 2240.7661f, 2225.343f,
                   complex_kernel<inverse_hyperbolic_cosine, scalar::silent<scalar::acosh>, "Acosh">)
JUV_COMPLEX_KERNEL(Atanh, 1377.774f, 1356.915f,
                   complex_kernel<inverse_hyperbolic_tangent, scalar::silent<scalar::atanh>, "Atanh">)

}  // namespace juv
