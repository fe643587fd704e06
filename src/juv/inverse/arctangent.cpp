// The arctangent of a number, and that of a quotient with the quadrant of its two parts.
#include "juv/inverse/arctangent.hpp"

#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"

namespace juv {
namespace {

template <int TERMS> constexpr auto of_number = [](auto x) { return arctangent<TERMS>(x); };
}  // namespace

JUV_KERNELS(sAtan, 1.475f, 2.092f, 1.293f, kernel<of_number<2>>)
JUV_KERNELS(dAtan, 3.168f, 4.688f, 3.168f, kernel<of_number<6>>, kernel<of_number<3>>)
JUV_KERNELS(sAtan2, 2.647f, 3.605f, 1.764f, kernel<angle_of_point<2, false>, angle_of_any_point>,
            kernel<angle_of_point<2, true>, angle_of_any_point>, kernel<angle_of_point<2, false>, angle_of_any_point>)
JUV_KERNELS(dAtan2, 5.623f, 7.655f, 4.543f, kernel<angle_of_point<6, true>, angle_of_any_point>,
            kernel<angle_of_point<3, false>, angle_of_any_point>)

}  // namespace juv
