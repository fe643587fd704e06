// The inverses of the error function and of its complement.
#include "frame/dispatch.hpp"
#include "juv/erf/inverse.hpp"

namespace juv {

JUV_KERNELS(sErfInv, 2.114f, 5.237f, 1.525f, inverse_kernel<ERF_INV, 8, "vsErfInv">,
            inverse_kernel<ERF_INV, 10, "vsErfInv">, inverse_kernel<ERF_INV, 4, "vsErfInv">)
JUV_KERNELS(dErfInv, 6.654f, 8.018f, 4.694f, inverse_kernel<ERF_INV, 20, "vdErfInv">,
            inverse_kernel<ERF_INV, 9, "vdErfInv">)
JUV_KERNELS(sErfcInv, 2.389f, 5.053f, 1.66f, inverse_kernel<ERFC_INV, 8, "vsErfcInv">,
            inverse_kernel<ERFC_INV, 10, "vsErfcInv">, inverse_kernel<ERFC_INV, 4, "vsErfcInv">)
JUV_KERNELS(dErfcInv, 7.081f, 8.53f, 5.216f, inverse_kernel<ERFC_INV, 20, "vdErfcInv">,
            inverse_kernel<ERFC_INV, 9, "vdErfcInv">)

}  // namespace juv
