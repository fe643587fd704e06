// The inverse of the normal distribution function.
#include "frame/dispatch.hpp"
#include "juv/erf/inverse.hpp"

namespace juv {

JUV_KERNELS(sCdfNormInv, 3.288f, 5.292f, 1.763f, inverse_kernel<NORMAL_INV, 8, "vsCdfNormInv">,
            inverse_kernel<NORMAL_INV, 10, "vsCdfNormInv">, inverse_kernel<NORMAL_INV, 4, "vsCdfNormInv">)
JUV_KERNELS(dCdfNormInv, 6.852f, 9.071f, 5.684f, inverse_kernel<NORMAL_INV, 20, "vdCdfNormInv">,
            inverse_kernel<NORMAL_INV, 9, "vdCdfNormInv">)

}  // namespace juv
