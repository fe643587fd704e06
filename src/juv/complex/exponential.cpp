// e^(x + iy) = e^x cos y + i e^x sin y
#include "juv/complex/kernels.hpp"

namespace juv {
namespace {

constexpr auto formula = []<Accuracy A, bool RARE>(Variant<A, RARE> variant, vz z, md& special) {
    const auto c = circle_of<(RARE ? 1 << 30 : 640)>(variant, z, special);
    Power<vd> p = exponential(z.re);
    // Tails of distributions are full of results below the range: there all but the roots of 2 is left for the end.
    if constexpr (RARE) p.index = p.index & vl(Steps<double>::N - 1);
    const auto e = size<A>(p);
    vz r = c.turn(product(c.cosine, e), product(c.sine, e));
    if constexpr (RARE) {
        const vd tiny = abs(r.im);  // may lack digits that the end would bring back
        special = special | ((tiny < 0x1p-900) & (tiny > 0));
        r = {scale(r.re, p.k), scale(r.im, p.k)};
        special = special | has_infinity(r);
    }
    return r;
};
constexpr auto any = scalar::reporting<scalar::exp>;

}  // namespace

JUV_KERNELS(cExp, 8.584f, 9.867f, 8.584f, complex_kernel<formula, any, "Exp", HIGH, FpEnvironment>)
JUV_KERNELS(zExp, 25.541f, 82.624f, 25.541f, complex_kernel<formula, any, "Exp", LOW, FpEnvironment>,
            complex_kernel<formula, any, "Exp">, complex_kernel<formula, any, "Exp", LOW, FpEnvironment>)

}  // namespace juv
