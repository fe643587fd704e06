// The tangent, a quotient of two polynomials:
//
//   tan r = r (1 + w p(w)) / (1 + w q(w))      w = r^2
//
// A quarter turn further on they change places, with a minus sign.
#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"
#include "juv/trig/sine.hpp"

namespace juv {
namespace {

// q, from coefficient FROM on, of the Pade approximant of an order, and p to suit it.
template <class T, int ORDER, int FROM = 0>
constexpr auto DENOMINATOR = table<T, ORDER / 2 - FROM>([](int k) {
    quad c = (k + FROM) % 2 ? 1 : -1;
    for (int j = 0; j < 2 * (k + FROM) + 2; ++j) c *= 2 * quad(ORDER - j) / ((2 * ORDER - j) * (j + 1));
    return c;
});
template <class T, int ORDER>
constexpr auto NUMERATOR = fit<T, (ORDER - 1) / 2, TIMES_X>(0, 0.786 * 0.786, [](quad w) {
    quad q = 0;
    for (int k = ORDER / 2; k-- > 0;) q = q * w + DENOMINATOR<T, ORDER>[k];
    return (tangent_ratio(-w) * (1 + w * q) - 1) / w;
});

constexpr auto tangent = []<class V>(const Angle<V>& x) {
    using T = typename V::element;
    constexpr int ORDER = sizeof(T) == 8 ? 9 : 5;
    // The numerator r + a and the denominator b + c.
    const V one = T(1), q = DENOMINATOR<T, ORDER>[0], r = x.r, w = r * r, b = fma(w, q, one);
    const V p = fma(w, horner(NUMERATOR<T, ORDER>, w), V(std::numeric_limits<T>::min()));  // keeps the sign of a zero
    const V a = fms(r, p, x.excess * fma(w, V(T(0.7)), one));
    const V lost = fma(fms(r, r, w), q, fma(w, q, one - b));  // by rounding w and b
    const V c = fma(w, w * horner(DENOMINATOR<T, ORDER, 1>, w), lost);
    const auto pole = odd(x.quarters);
    const V n = select(pole, -b, r), n_more = select(pole, -c, a), d = select(pole, r, b), d_more = select(pole, a, c);
    const V inverse = one / (d + d_more), y = (n + n_more) * inverse;
    return fnma(fma(y, d_more, fms(y, d, n) - n_more), inverse, y);
};
template <int ORDER>
constexpr auto fast_tangent = []<class V>(auto quarters, V r, V w) {
    const V a = odd_series(NUMERATOR<typename V::element, ORDER>, r, w);
    const V b = fma(w, horner(DENOMINATOR<typename V::element, ORDER>, w), V(1));
    const auto pole = odd(quarters);
    return select(pole, -b, a) / select(pole, a, b);
};

}  // namespace

JUV_KERNELS(sTan, 1.65f, 3.136f, 1.43f, kernel<fast<fast_tangent<5>>, far<tangent>, infinite, "vsTan">,
            kernel<near<tangent>, far<tangent>, infinite, "vsTan">,
            kernel<fast<fast_tangent<3>, true>, far<tangent>, infinite, "vsTan">)
JUV_KERNELS(dTan, 3.231f, 4.795f, 3.06f, kernel<fast<fast_tangent<8>>, far<tangent>, infinite, "vdTan">,
            kernel<near<tangent>, far<tangent>, infinite, "vdTan">,
            kernel<fast<fast_tangent<5>, true>, far<tangent>, infinite, "vdTan">)

}  // namespace juv
