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
// Asked once: under a hypervisor this instruction takes longer than thousands of random numbers.
const unsigned features = [] {
    unsigned a, b, c = 0, d;
    __get_cpuid(1, &a, &b, &c, &d);
    return c;
}();
}  // namespace

std::int32_t __zebCPUisAES() { return (features & bit_AES) != 0; }
std::int32_t __zebCPUisRDRAND() { return (features & bit_RDRND) != 0; }
