// The inverses of the error function and of its complement.
#include "frame/dispatch.hpp"
#include "juv/erf/inverse.hpp"

namespace juv {

JUV_KERNELS(sErfInv, 2.114f, 5.237f, 1.525f,
            kernel<inverse<ERF_INV, 8>, inverse_tail<ERF_INV, 6>, inverse_end<ERF_INV>, "vsErfInv">,
            kernel<inverse<ERF_INV, 10>, inverse_tail<ERF_INV, 6>, inverse_end<ERF_INV>, "vsErfInv">,
            kernel<inverse<ERF_INV, 4>, inverse_tail<ERF_INV, 6>, inverse_end<ERF_INV>, "vsErfInv">)
JUV_KERNELS(dErfInv, 6.654f, 8.018f, 4.694f,
            kernel<inverse<ERF_INV, 20>, inverse_tail<ERF_INV, 15>, inverse_end<ERF_INV>, "vdErfInv">,
            kernel<inverse<ERF_INV, 9>, inverse_tail<ERF_INV, 15>, inverse_end<ERF_INV>, "vdErfInv">)
JUV_KERNELS(sErfcInv, 2.389f, 5.053f, 1.66f,
            kernel<inverse<ERFC_INV, 8>, inverse_tail<ERFC_INV, 6>, inverse_end<ERFC_INV>, "vsErfcInv">,
            kernel<inverse<ERFC_INV, 10>, inverse_tail<ERFC_INV, 6>, inverse_end<ERFC_INV>, "vsErfcInv">,
            kernel<inverse<ERFC_INV, 4>, inverse_tail<ERFC_INV, 6>, inverse_end<ERFC_INV>, "vsErfcInv">)
JUV_KERNELS(dErfcInv, 7.081f, 8.53f, 5.216f,
            kernel<inverse<ERFC_INV, 20>, inverse_tail<ERFC_INV, 15>, inverse_end<ERFC_INV>, "vdErfcInv">,
            kernel<inverse<ERFC_INV, 9>, inverse_tail<ERFC_INV, 15>, inverse_end<ERFC_INV>, "vdErfcInv">)

}  // namespace juv
