// The inverse of the normal distribution function.
#include "frame/dispatch.hpp"
#include "juv/erf/inverse.hpp"

namespace juv {

JUV_KERNELS(sCdfNormInv, 3.288f, 5.292f, 1.763f,
            kernel<inverse<NORMAL_INV, 8>, inverse_tail<NORMAL_INV, 6>, inverse_end<NORMAL_INV>, "vsCdfNormInv">,
            kernel<inverse<NORMAL_INV, 10>, inverse_tail<NORMAL_INV, 6>, inverse_end<NORMAL_INV>, "vsCdfNormInv">,
            kernel<inverse<NORMAL_INV, 4>, inverse_tail<NORMAL_INV, 6>, inverse_end<NORMAL_INV>, "vsCdfNormInv">)
JUV_KERNELS(dCdfNormInv, 6.852f, 9.071f, 5.684f,
            kernel<inverse<NORMAL_INV, 20>, inverse_tail<NORMAL_INV, 15>, inverse_end<NORMAL_INV>, "vdCdfNormInv">,
            kernel<inverse<NORMAL_INV, 9>, inverse_tail<NORMAL_INV, 15>, inverse_end<NORMAL_INV>, "vdCdfNormInv">)

}  // namespace juv
