// The tangent, r over r / tan r, which is a polynomial in w = r^2: 1 - w/3 - ... A quarter turn further on the two
// change places, with a minus sign.
#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"
#include "juv/trig/sine.hpp"

namespace juv {
namespace {

// What r / tan r is more than 1 + FIRST w, divided by w.
template <class T> constexpr T FIRST = T(-1) / 3;
template <class T, int TERMS>
constexpr auto MORE = fit<T, TERMS, TIMES_X>(0, LARGEST_SQUARE,
                                             [](quad w) { return (1 / tangent_ratio(-w) - 1) / w - FIRST<T>; });

constexpr auto tangent = []<class V>(const Angle<V>& x) {
    using T = typename V::element;
    constexpr int TERMS = sizeof(T) == 8 ? 9 : 4;
    // w in two parts, and r / tan r = b + c.
    const V one = T(1), first = FIRST<T>, r = x.r, w = r * r, w_low = fnma(r + r, x.excess, fms(r, r, w));
    const V b = fma(w, first, one), lost = fma(w_low, first, fma(w, first, one - b));
    const V c = fma(w, horner(MORE<T, TERMS>, w), lost);
    const auto pole = odd(x.quarters);
    const V n = select(pole, -b, r), n_more = select(pole, -c, -x.excess);
    const V d = select(pole, r, b), d_more = select(pole, -x.excess, c);
    // The quotient, corrected by what the division and the small parts leave.
    const V inverse = one / (d + d_more), y = (n + n_more) * inverse;
    return fnma(fma(y, d_more, fms(y, d, n) - n_more), inverse, y);
};

// Both parts of the fraction times 1 - POLE w, which takes the nearest pole out of r / tan r: a third of the terms go.
// POLE is 1/pi^2 but for what also removes the first term that is left out: r / tan r has the terms
// -2 zeta(2n) (w/pi^2)^n, and zeta(2n) is about 1 + 1/4^n.
template <int TERMS> constexpr quad POLE = (1 - quad(0.75) / (1 << 2 * TERMS)) / (PI * PI);
template <class T, int TERMS>
constexpr auto WITHOUT_POLE = fit<T, TERMS, TIMES_X>(0, LARGEST_SQUARE, [](quad w) {
    return ((1 - w * T(POLE<TERMS>)) / tangent_ratio(-w) - 1) / w;
});
template <int TERMS>
constexpr auto fast_tangent = []<class V>(auto quarters, V r, V w) {
    using T = typename V::element;
    const V a = odd_series(std::array{T(-POLE<TERMS>)}, r, w);
    const V b = fma(w, horner(WITHOUT_POLE<T, TERMS>, w), V(T(1)));
    const auto pole = odd(quarters);
    return select(pole, -b, a) / select(pole, a, b);
};

}  // namespace

JUV_KERNELS(sTan, 1.65f, 3.136f, 1.43f, kernel<fast<fast_tangent<3>>, far<tangent>, infinite, "vsTan">,
            kernel<near<tangent>, far<tangent>, infinite, "vsTan">,
            kernel<fast<fast_tangent<1>, true>, far<tangent>, infinite, "vsTan">)
JUV_KERNELS(dTan, 3.231f, 4.795f, 3.06f, kernel<fast<fast_tangent<6>>, far<tangent>, infinite, "vdTan">,
            kernel<near<tangent>, far<tangent>, infinite, "vdTan">,
            kernel<fast<fast_tangent<3>, true>, far<tangent>, infinite, "vdTan">)

}  // namespace juv
