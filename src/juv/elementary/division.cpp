// Division and reciprocals, exact in every accuracy. A zero divisor is a singularity; the fastest single-precision
// kernels leave it unreported.
#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"

namespace juv {
namespace {

constexpr auto divide = [](auto a, auto b) { return a / b; };
constexpr auto divide_reporting = [](auto a, auto b, auto& special) {
    special = b == 0;
    return a / b;
};
constexpr auto invert = [](auto a) { return 1 / a; };
constexpr auto invert_reporting = [](auto a, auto& special) {
    special = a == 0;
    return 1 / a;
};

// The result, infinite or not a number, is right already.
constexpr auto divided_by_zero = [](auto...) { return Status::singularity; };

}  // namespace

JUV_KERNELS(sDiv, 0.673f, 0.901f, 0.394f, kernel<divide_reporting, divided_by_zero, "vsDiv">, kernel<divide>)
JUV_KERNELS(dDiv, 1.358f, 1.828f, 1.092f, kernel<divide_reporting, divided_by_zero, "vdDiv">)
JUV_KERNELS(sInv, 0.608f, 0.747f, 0.343f, kernel<invert_reporting, divided_by_zero, "vsInv">, kernel<invert>)
JUV_KERNELS(dInv, 1.663f, 1.663f, 1.663f, kernel<invert_reporting, divided_by_zero, "vdInv">)

}  // namespace juv
