// The complementary error function.
#include "frame/dispatch.hpp"
#include "juv/erf/tail.hpp"

namespace juv {

JUV_KERNELS(sErfc, 2.357f, 2.879f, 2.336f, tail_kernel<LA, ERFC, 4, 3, "vsErfc">, tail_kernel<HA, ERFC, 5, 3, "vsErfc">,
            tail_kernel<LA, ERFC, 2, 2, "vsErfc">)
JUV_KERNELS(dErfc, 6.395f, 8.108f, 4.862f, tail_kernel<LA, ERFC, 10, 7, "vdErfc">,
            tail_kernel<HA, ERFC, 10, 7, "vdErfc">, tail_kernel<LA, ERFC, 6, 4, "vdErfc">)

}  // namespace juv
