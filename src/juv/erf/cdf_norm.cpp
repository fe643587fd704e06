// The distribution function of the standard normal distribution.
#include "frame/dispatch.hpp"
#include "juv/erf/tail.hpp"

namespace juv {

JUV_KERNELS(sCdfNorm, 2.488f, 2.91f, 2.387f, tail_kernel<LA, NORMAL, 4, 3, "vsCdfNorm">,
            tail_kernel<HA, NORMAL, 5, 3, "vsCdfNorm">, tail_kernel<LA, NORMAL, 3, 1, "vsCdfNorm">)
JUV_KERNELS(dCdfNorm, 7.009f, 8.47f, 5.135f, tail_kernel<LA, NORMAL, 10, 7, "vdCdfNorm">,
            tail_kernel<HA, NORMAL, 10, 7, "vdCdfNorm">, tail_kernel<LA, NORMAL, 6, 4, "vdCdfNorm">)

}  // namespace juv
