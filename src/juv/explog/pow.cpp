// Powers with an exponent for each element.
#include "frame/dispatch.hpp"
#include "juv/explog/power.hpp"
#include "juv/kernel.hpp"

namespace juv {

JUV_KERNELS(sPow, 3.752f, 4.19f, 2.558f, kernel<exact_power, power_of_any_size, any_power, "vsPow">,
            kernel<fast_power, power_of_any_size, any_power, "vsPow">)
JUV_KERNELS(dPow, 7.659f, 9.576f, 4.694f, kernel<exact_power, power_of_any_size, any_power, "vdPow">,
            kernel<fast_power, power_of_any_size, any_power, "vdPow">)

}  // namespace juv
