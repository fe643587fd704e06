// The square root of a complex number. With s = |z| + |x| its parts are sqrt(s / 2) and |y| / sqrt(2 s), in the other
// order left of the imaginary axis.
#include "juv/complex/kernels.hpp"
#include "juv/complex/logarithm.hpp"
#include "juv/math/known.hpp"

namespace juv {
namespace {

constexpr auto root = []<Accuracy A, bool RARE>(Variant<A, RARE>, vz z, md& special) {
    const vd x = abs(z.re), y = abs(z.im);
    vd longer, shorter;
    if constexpr (A == HA) {
        const Norm norm(z);
        special = norm.special() | without_low_part(z);
        const vd size = sqrt(norm.sum.hi), rest = fnma(size, size, norm.sum.hi) + norm.low();
        const Exact s = two_sum(size, x);
        const vd half = s.hi * 0.5, root = sqrt(half);
        const vd twice = max(root + root, vd(0x1p-500));  // 0 / 0 would raise a flag
        const vd q = y / twice, inverse = guess_inverse(twice);
        const vd low = fma(fma(rest, guess_inverse<1>(size), s.lo), vd(0.5), fnma(root, root, half)) * inverse;
        longer = root + low;
        shorter = fma(fnma(q + q, low, fnma(q, twice, y)), inverse, q);
    } else {
        special = outside(max(x, y), 0x1p-480, 0x1p510);
        const vd half = (sqrt(fma(x, x, y * y)) + x) * 0.5, guess = approximate_inverse_root<4>(half);
        const vd h = fnma(half * guess, guess, vd(1)), inverse = fma(guess * h, fma(h, vd(0.375), vd(0.5)), guess);
        longer = half * inverse;
        shorter = y * (inverse * 0.5);
    }
    const md left = z.re < 0;
    return vz{select(left, shorter, longer), copysign(select(left, longer, shorter), z.im)};
};

// Numbers of any size, without their power of 4. Flat parts of pictures are zeros, and the numbers beside them mostly
// ordinary ones, whose roots are known.
template <Accuracy A>
constexpr auto root_of_any = [](vz z, md& special) {
    return known_or(is_zero(z), vz{0, copysign(vd(0), z.im)}, special, [&] {
        const Significand x(z);
        const vz r = root(Variant<A, false>(), x.with_room(), special);
        const vd exponent = x.half_exponent - Significand::ROOM / 2;
        special = x.special;
        return vz{scale(r.re, exponent), scale(r.im, exponent)};
    });
};
constexpr auto any = scalar::silent<scalar::sqrt>;

}  // namespace

JUV_KERNELS(cSqrt, 6.792f, 8.633f, 6.792f,
            kernel<in_double_precision<variant<root, EP, false>>, in_double_precision<root_of_any<EP>>, any, "vcSqrt">)
JUV_KERNELS(zSqrt, 14.396f, 175.22f, 14.396f, kernel<variant<root, LA, false>, root_of_any<LA>, any, "vzSqrt">,
            kernel<variant<root, HA, false>, root_of_any<HA>, any, "vzSqrt", KeepSubnormals>,
            kernel<variant<root, LA, false>, root_of_any<LA>, any, "vzSqrt">)

}  // namespace juv
