// The complementary error function.
#include "frame/dispatch.hpp"
#include "juv/erf/tail.hpp"

namespace juv {

JUV_KERNELS(
    sErfc, 2.357f, 2.879f, 2.336f,
    kernel<tail<LA, ERFC, NEAR_SINGLE, 4, 3>, tail<HA, ERFC, FAR_SINGLE, 3, 3>, fails<Status::underflow>, "vsErfc">,
    kernel<tail<HA, ERFC, NEAR_SINGLE, 5, 3>, tail<HA, ERFC, FAR_SINGLE, 3, 3>, fails<Status::underflow>, "vsErfc">,
    kernel<tail<LA, ERFC, NEAR_SINGLE, 2, 2>, tail<HA, ERFC, FAR_SINGLE, 3, 3>, fails<Status::underflow>, "vsErfc">)
JUV_KERNELS(dErfc, 6.395f, 8.108f, 4.862f,
            kernel<tail<LA, ERFC, NEAR, 10, 7>, tail<HA, ERFC, FAR, 8, 7>, fails<Status::underflow>, "vdErfc">,
            kernel<tail<HA, ERFC, NEAR, 10, 7>, tail<HA, ERFC, FAR, 8, 7>, fails<Status::underflow>, "vdErfc">,
            kernel<tail<LA, ERFC, NEAR, 6, 4>, tail<HA, ERFC, FAR, 8, 7>, fails<Status::underflow>, "vdErfc">)

}  // namespace juv
