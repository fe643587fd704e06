// The arctangent of a number, and that of a quotient with the quadrant of its two parts.
#include "juv/inverse/arctangent.hpp"

#include <cmath>

#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"

namespace juv {
namespace {

template <int TERMS> constexpr auto of_number = [](auto x) { return arctangent<TERMS>(x); };
template <int TERMS, bool EXACT>
constexpr auto of_point =
    [](auto y, auto x, auto& special) { return copysign(angle_of<TERMS, EXACT>(abs(y), x, special), y); };
// The origin is common where angles of differences are wanted, as in pictures.
constexpr auto of_origin = [](auto y, auto x, auto& special) {
    using V = decltype(x);
    special = ~((x == 0) & (y == 0));
    return copysign(select(typename V::integer(0) > bits(x), V(typename V::element(PI)), V(0)), y);
};
constexpr auto of_any_point = []<class T>(T y, T x, T& r) {
    r = T(std::atan2(static_cast<long double>(y), static_cast<long double>(x)));
    return Status::ok;
};

}  // namespace

JUV_KERNELS(sAtan, 1.475f, 2.092f, 1.293f, kernel<of_number<2>>)
JUV_KERNELS(dAtan, 3.168f, 4.688f, 3.168f, kernel<of_number<6>>, kernel<of_number<3>>)
JUV_KERNELS(sAtan2, 2.647f, 3.605f, 1.764f, kernel<of_point<2, false>, of_origin, of_any_point, "vsAtan2">,
            kernel<of_point<2, true>, of_origin, of_any_point, "vsAtan2">,
            kernel<of_point<2, false>, of_origin, of_any_point, "vsAtan2">)
JUV_KERNELS(dAtan2, 5.623f, 7.655f, 4.543f, kernel<of_point<6, true>, of_origin, of_any_point, "vdAtan2">,
            kernel<of_point<3, false>, of_origin, of_any_point, "vdAtan2">)

}  // namespace juv
