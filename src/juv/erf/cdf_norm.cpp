// The distribution function of the standard normal distribution.
#include "frame/dispatch.hpp"
#include "juv/erf/tail.hpp"

namespace juv {

JUV_KERNELS(sCdfNorm, 2.488f, 2.91f, 2.387f,
            kernel<tail<LA, NORMAL, NEAR_SINGLE, 4, 3>, tail<HA, NORMAL, FAR_SINGLE, 3, 3>, fails<Status::underflow>,
                   "vsCdfNorm">,
            kernel<tail<HA, NORMAL, NEAR_SINGLE, 5, 3>, tail<HA, NORMAL, FAR_SINGLE, 3, 3>, fails<Status::underflow>,
                   "vsCdfNorm">,
            kernel<tail<LA, NORMAL, NEAR_SINGLE, 3, 1>, tail<HA, NORMAL, FAR_SINGLE, 3, 3>, fails<Status::underflow>,
                   "vsCdfNorm">)
JUV_KERNELS(dCdfNorm, 7.009f, 8.47f, 5.135f,
            kernel<tail<LA, NORMAL, NEAR, 10, 7>, tail<HA, NORMAL, FAR, 8, 7>, fails<Status::underflow>, "vdCdfNorm">,
            kernel<tail<HA, NORMAL, NEAR, 10, 7>, tail<HA, NORMAL, FAR, 8, 7>, fails<Status::underflow>, "vdCdfNorm">,
            kernel<tail<LA, NORMAL, NEAR, 6, 4>, tail<HA, NORMAL, FAR, 8, 7>, fails<Status::underflow>, "vdCdfNorm">)

}  // namespace juv
