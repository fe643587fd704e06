// The tangent.
#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"
#include "juv/trig/fast.hpp"

namespace juv {
namespace {

// tan r = r (1 + w p(w)) / (1 + w q(w)) with w = r^2: q from the Pade approximant of an order, and p to suit it.
template <class T, int ORDER, int FROM = 0>
constexpr auto BELOW = table<T, ORDER / 2 - FROM>([](int k) {
    quad c = (k + FROM) % 2 ? 1 : -1;
    for (int j = 0; j < 2 * (k + FROM) + 2; ++j) c *= 2 * quad(ORDER - j) / ((2 * ORDER - j) * (j + 1));
    return c;
});
template <class T, int ORDER>
constexpr auto ABOVE = fit<T, (ORDER - 1) / 2, TIMES_X>(0, 0.786 * 0.786, [](quad w) {
    quad q = 0, fraction = 61;
    for (int k = ORDER / 2; k-- > 0;) q = q * w + BELOW<T, ORDER>[k];
    for (int n = 59; n > 0; n -= 2) fraction = n - w / fraction;  // r / tan r
    return ((1 + w * q) / fraction - 1) / w;
});

// Numerator r + a, denominator b + c, and their quotient corrected.
constexpr auto tangent = []<class V>(const Angle<V>& x) {
    using T = typename V::element;
    constexpr int ORDER = sizeof(T) == 8 ? 9 : 5;
    const V one = T(1), q = BELOW<T, ORDER>[0], r = x.r, w = r * r, b = fma(w, q, one);
    const V c = fma(w, w * horner(BELOW<T, ORDER, 1>, w), fma(fms(r, r, w), q, fma(w, q, one - b)));
    const V p = fma(w, horner(ABOVE<T, ORDER>, w), V(std::numeric_limits<T>::min()));
    const V a = fms(r, p, x.excess * fma(w, V(T(0.7)), one));
    const auto pole = odd(x.quarters);  // the other way round, with a minus
    const V n = select(pole, -b, r), n_more = select(pole, -c, a), d = select(pole, r, b), d_more = select(pole, a, c);
    const V inverse = one / (d + d_more), y = (n + n_more) * inverse;
    return fnma(fma(y, d_more, fms(y, d, n) - n_more), inverse, y);
};
template <int ORDER>
constexpr auto fast_tangent = []<class V>(auto quarters, V r, V w) {
    using T = typename V::element;
    const V a = odd_series(ABOVE<T, ORDER>, r, w), b = fma(w, horner(BELOW<T, ORDER>, w), V(T(1)));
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
