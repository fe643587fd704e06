// The hyperbolic tangent: in double precision a quotient, in single precision a polynomial for each interval.
#include "frame/dispatch.hpp"
#include "juv/hyperbolic/halves.hpp"
#include "juv/kernel.hpp"
#include "juv/roots/inverse_root.hpp"

namespace juv {
namespace {

// (tanh(r) / r - 1) / r^2 in r^2
constexpr auto SERIES =
    fit<double, 3, TIMES_X>(0, SQUARE<double> / 1.9, [](quad s) { return (tangent_ratio(s) - 1) / s; });

// tanh x = (sinh c + cosh c tanh r) / (cosh c + sinh c tanh r). Times e^c, sinh c and cosh c are exact.
template <bool EXACT>
constexpr auto quotient = [](vd x) {
    const vd a = min(vd(20), abs(x));  // in this order min keeps a NaN
    const Stepped<vd, 2> y(a, a - DELAY<double> / 2);
    const vd cube = y.r * y.square, curve = horner(SERIES, y.square);
    const vd tanh_r = EXACT ? y.start + fma(cube, curve, y.rest) : fma(cube, curve, y.r);
    const vd cosh = y.up + 0.5, sinh = cosh - 1.0;
    const vd above = fma(cosh, tanh_r, sinh), below = fma(sinh, tanh_r, cosh), q = above / below;
    if constexpr (!EXACT) return copysign(q, x);
    const vd above_low = fma(cosh, tanh_r, sinh - above), below_low = fma(sinh, tanh_r, cosh - below);
    return copysign(fma(fnma(q, below, above) + fnma(q, below_low, above_low), guess_inverse(below), q), x);
};

// Intervals of a quarter octave, each with a polynomial of its own:
//
//   tanh x = tanh c + d P(d)      d = x - c
//
// A permutation finds a coefficient for 16 lanes at once, so that this costs less than an exponential or a division.
namespace pieces {

// The first interval reaches down to 0 and has c = 0; within the last, tanh x becomes 1. The first bits of x number
// them.
constexpr int N = 32, SHIFT = 21, FIRST = std::bit_cast<int>(0.0390625f) >> SHIFT;
constexpr float bound(int i) { return std::bit_cast<float>((FIRST + i) << SHIFT); }
constexpr int place(int i) { return (i - FIRST) & (N - 1); }
constexpr quad tanh(quad x) { return x * tangent_ratio(x * x); }

constexpr auto POINT = table<float, N>([](int i) {  // where tanh c is almost a number
    const int k = place(i);
    float c = k ? (bound(k) + bound(k + 1)) / 2 : 0;
    for (int step = 1; k && !almost_number<float>(tanh(c)); ++step) c -= c * 0x1p-23f * step;
    return c;
});
constexpr auto VALUE = table<float, N>([](int i) { return tanh(POINT[i]); });
template <int TERMS>
constexpr auto polynomial = [](int i) {
    const quad c = POINT[i], value = tanh(c);
    const double high = bound(place(i) + 1) - c, low = c == 0 ? -high : bound(place(i)) - c;
    return fit<float, TERMS, TIMES_X>(low, high, [=](quad d) { return (tanh(c + d) - value) / d; });
};

}  // namespace pieces

template <int TERMS>
constexpr auto piecewise = [](vf x) {
    using namespace pieces;
    constexpr float LAST = std::bit_cast<float>(((FIRST + N) << SHIFT) - 1);
    const vf size = min(vf(LAST), abs(x));  // in this order min keeps a NaN
    const vi i = bits(max(vf(bound(0)), size)) >> SHIFT;
    const vf d = size - lookup(POINT, i);
    return copysign(fma(d, horner(PIECES<polynomial<TERMS>, N>, i, d), lookup(VALUE, i)), x);
};

}  // namespace

JUV_KERNELS(sTanh, 2.019f, 2.209f, 1.413f, kernel<piecewise<5>>, kernel<piecewise<3>>)
JUV_KERNELS(dTanh, 8.47f, 8.997f, 5.492f, kernel<quotient<false>>, kernel<quotient<true>>, kernel<quotient<false>>)

}  // namespace juv
