// Small functions that generators and statistics call for single values, and questions about the processor.
#include <cpuid.h>
#include <wex/zeb.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

double __zebdFloor(double x) { return std::floor(x); }
double __zebdSqrt(double x) { return std::sqrt(x); }

// Finite for 0, too.
double __zebdLn(double x) { return std::log(std::max(x, std::numeric_limits<double>::denorm_min())); }
float __zebsLn(float x) { return float(__zebdLn(x)); }

namespace {
// Asked anew each time: these questions are rare beside the work that depends on them.
std::int32_t has_feature(unsigned bit) {
    unsigned a, b, c, d;
    return __get_cpuid(1, &a, &b, &c, &d) && (c & bit);
}
}  // namespace

std::int32_t __zebCPUisAES() { return has_feature(bit_AES); }
std::int32_t __zebCPUisRDRAND() { return has_feature(bit_RDRND); }
