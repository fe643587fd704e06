// Uniform numbers, whole numbers and bits.
#include <cmath>

#include "zeb/rng/dist/formula.hpp"

namespace zeb {
namespace {

template <class T> std::int32_t clamped(std::int32_t method, StreamState* stream, std::int32_t n, T* r, T a, T b) {
    const std::int32_t status = uniform(stream, n, r, a, b);
    if (status >= 0 && method & ZEB_RNG_ACCURATE_FLAG)
        each(n, r, [=](T x) {
            const T t = at_least(a, x);
            return b < t ? b : t;
        });
    return status;
}

std::int32_t words(StreamState* stream, std::int32_t n, void* r) {
    return GeneratorId(stream->Brng).properties().iBRng(stream, n, static_cast<std::uint32_t*>(r));
}

// n words of 32 bits, each as likely as the other; n has more bits than a request.
std::int32_t bits(StreamState* stream, std::int64_t n, std::uint32_t* r) {
    constexpr int LONGEST = 1 << 30, BLOCK = 2048;
    switch (GeneratorId(stream->Brng).family()) {
        case ZEB_MT19937:
        case ZEB_MT2203:
        case ZEB_SFMT19937:
        case ZEB_HARDWARE:
        case ZEB_ARS5:
        case ZEB_PHILOX4X32X10:
            return by_blocks<LONGEST>(n, r, [=](int m, std::uint32_t* x) { return words(stream, m, x); });
        case ZEB_MCG59:  // the upper bits of 59: the lower ones have short periods
            return by_blocks<BLOCK>(n, r, [=](int m, std::uint32_t* __restrict x) {
                std::uint64_t word[BLOCK];
                const std::int32_t status = words(stream, m, word);
                for (int i = 0; i < m && status >= 0; ++i) x[i] = std::uint32_t(word[i] >> 27);
                return status;
            });
    }
    return ZEB_NO_UNIFORM_BITS;
}

}  // namespace
}  // namespace zeb

using namespace zeb;

std::int32_t _zebdRngUniform(std::int32_t method, StreamState* stream, std::int32_t n, double* r, double a, double b) {
    return clamped(method, stream, n, r, a, b);
}
std::int32_t _zebsRngUniform(std::int32_t method, StreamState* stream, std::int32_t n, float* r, float a, float b) {
    return clamped(method, stream, n, r, a, b);
}

std::int32_t _zebiRngUniform(std::int32_t, StreamState* stream, std::int32_t n, std::int32_t* r, std::int32_t a,
                             std::int32_t b) {
    if (n <= 0) return ZEB_OK;
    constexpr int BLOCK = 1024;
    return by_blocks<BLOCK>(n, r, [=, last = b - 1.0](int m, std::int32_t* x) {
        double u[BLOCK];
        const std::int32_t status = uniform(stream, m, u, a, b);
        if (status < 0) return status;
        // By rounding u can be b. The other bound serves callers whose interval is empty.
        for (int i = 0; i < m; ++i) x[i] = std::int32_t(std::max<double>(a, std::min(std::floor(u[i]), last)));
        return status;
    });
}

std::int32_t _zebiRngUniformBits(std::int32_t, StreamState* stream, std::int32_t n, void* r) {
    return words(stream, n, r);
}
std::int32_t _zebiRngUniformBits32(std::int32_t, StreamState* stream, std::int32_t n, std::uint32_t* r) {
    return bits(stream, n, r);
}
std::int32_t _zebiRngUniformBits64(std::int32_t, StreamState* stream, std::int32_t n, std::uint64_t* r) {
    return bits(stream, 2 * std::int64_t(n), reinterpret_cast<std::uint32_t*>(r));
}
