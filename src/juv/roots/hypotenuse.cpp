// The hypotenuse, sqrt(a^2 + b^2).
#include "juv/roots/hypotenuse.hpp"

#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"

namespace juv {

JUV_KERNELS(sHypot, 0.762f, 1.333f, 0.664f, kernel<plain_hypotenuse, hypotenuse_of_any>,
            kernel<hypotenuse, hypotenuse_of_any>, kernel<plain_hypotenuse, hypotenuse_of_any>)
JUV_KERNELS(dHypot, 1.402f, 2.239f, 1.179f, kernel<hypotenuse, hypotenuse_of_any>,
            kernel<fast_hypotenuse, hypotenuse_of_any>)

}  // namespace juv
