// The exported entries of vector mathematics. Each passes its arguments on to the kernel in its slot.
#include "frame/dispatch.hpp"

// How each parameter list is passed on. Packing entries always use 32-bit integers.
#define PASS_UNARY (n, a, r)
#define PASS_BINARY (n, a, b, r)
#define PASS_POWER (n, a, b, r)
#define PASS_POWER_BY_POINTER (n, a, b, r)
#define PASS_COMPLEX_TO_REAL PASS_UNARY
#define PASS_REAL_TO_COMPLEX PASS_UNARY
#define PASS_TWO_RESULTS (n, a, r1, r2)
#define PASS_LINEAR_FRACTION (n, a, b, scalea, shifta, scaleb, shiftb, r)
#define PASS_PACK_STRIDE (n, a, inc, y, 1)
#define PASS_PACK_MASK (n, a, mask, y, 1)
#define PASS_PACK_INDEX (n, a, index, y, 1)
#define PASS_UNPACK_STRIDE (n, a, y, inc, 1)
#define PASS_UNPACK_MASK (n, a, y, mask, 1)
#define PASS_UNPACK_INDEX (n, a, y, index, 1)

#define JUV_FUNCTION(F, T, LA, EP, SHAPE)                                                  \
    extern juv::KernelTable<decltype(_juv##F)> wex_juv_kernel_##F##_ttab;                  \
    void _juv##F##_##LA JUV_##SHAPE(T) { wex_juv_kernel_##F##_ttab.slot[0] PASS_##SHAPE; } \
    void _juv##F JUV_##SHAPE(T) { wex_juv_kernel_##F##_ttab.slot[1] PASS_##SHAPE; }        \
    void _juv##F##_##EP JUV_##SHAPE(T) { wex_juv_kernel_##F##_ttab.slot[2] PASS_##SHAPE; } \
    [[gnu::alias("_juv" #F)]] void _juv##F##_HA JUV_##SHAPE(T);

extern "C" {
#include <wex/juv_functions.h>
}
