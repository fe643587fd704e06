// Division and reciprocals, exact in every accuracy. A zero divisor is a singularity; the fastest single-precision
// kernels leave it unreported.
#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"
#include "juv/math/failures.hpp"

namespace juv {
namespace {

constexpr auto divide = [](auto a, auto b, auto&... special) {
    ((special = b == 0), ...);
    return a / b;
};
constexpr auto invert = [](auto a, auto&... special) {
    ((special = a == 0), ...);
    return 1 / a;
};
constexpr auto divided_by_zero = fails<Status::singularity>;

// (scalea a + shifta) / (scaleb b + shiftb). An array whose scale is 0 is not read, unless both are.
template <class T, class Environment = FpEnvironment>
void linear_fraction(std::int32_t n, const T* a, const T* b, T scalea, T shifta, T scaleb, T shiftb, T* r) {
    const Environment environment;
    auto each = [=](auto formula, auto... arguments) { run(n, formula, NoFallback{}, arguments..., r); };
    if (scaleb == 0)
        each([=](auto x) { return (scalea * x + shifta) / shiftb; }, a);
    else if (scalea == 0)
        each([=](auto y) { return shifta / (scaleb * y + shiftb); }, b);
    else
        each([=](auto x, auto y) { return (scalea * x + shifta) / (scaleb * y + shiftb); }, a, b);
}

}  // namespace

JUV_KERNELS(sDiv, 0.673f, 0.901f, 0.394f, kernel<divide, divided_by_zero, "vsDiv">, kernel<divide>)
JUV_KERNELS(dDiv, 1.358f, 1.828f, 1.092f, kernel<divide, divided_by_zero, "vdDiv">)
JUV_KERNELS(sInv, 0.608f, 0.747f, 0.343f, kernel<invert, divided_by_zero, "vsInv">, kernel<invert>)
JUV_KERNELS(dInv, 1.663f, 1.663f, 1.663f, kernel<invert, divided_by_zero, "vdInv">)
JUV_KERNELS(sLinearFrac, 2.323f, 2.323f, 2.323f, linear_fraction<float>)
JUV_KERNELS(dLinearFrac, 8.953f, 8.953f, 8.953f, linear_fraction<double, KeepSubnormals>)

}  // namespace juv
