// Numbers from the processor's own source of randomness. Nothing of them can be repeated.
#include <immintrin.h>

#include "zeb/rng/brng/generator.hpp"

namespace zeb {
namespace {

// One try, which fails when the source is exhausted.
[[gnu::target("rdrnd")]] bool draw_word(std::uint32_t& word) { return _rdrand32_step(&word); }
[[gnu::target("rdrnd")]] bool draw_word(std::uint64_t& word) {
    unsigned long long value;
    const bool drawn = _rdrand64_step(&value);
    word = value;
    return drawn;
}

struct TrngState : StreamState {
    using OutputWord = std::uint32_t;
    std::uint32_t unused;
    std::uint32_t RetryLimit;  // tries for one word

    void seed(Seeds words) {
        unused = 0;
        RetryLimit = words.size() > 1 && words[1] ? words[1] : 10;
    }

    std::int32_t ready(int) const { return __zebCPUisRDRAND() ? ZEB_OK : ZEB_NO_RDRAND; }

    // 64 bits make one double, or two of the others.
    template <class T, class Map> std::int32_t fill(int n, Output<T, Map> out) {
        constexpr int NUMBERS = std::is_same_v<T, double> ? 1 : 2;
        std::uint64_t word;
        for (; n >= NUMBERS; n -= NUMBERS) {
            if (!drawn(word)) return ZEB_RDRAND_EXHAUSTED;
            if constexpr (NUMBERS == 1)
                out.write(1, [&](int) { return word; });
            else
                out.write(2, [&](int i) { return std::uint32_t(word >> 32 * i); });
        }
        std::uint32_t last;
        if (n > 0) {
            if (!drawn(last)) return ZEB_RDRAND_EXHAUSTED;
            out.write(1, [&](int) { return last; });
        }
        return ZEB_OK;
    }

    static Fused<double> uniform(double a, double b) { return {(b - a) * 0x1p-64, a}; }
    static Fused<float> uniform(float a, float b) { return {(b - a) * 0x1p-32f, a}; }

    bool valid() const { return true; }

  private:
    bool drawn(auto& word) const {
        for (std::uint32_t tries = 0; tries < RetryLimit; ++tries)
            if (draw_word(word)) return true;
        return false;
    }
};
static_assert(sizeof(TrngState) == 24);

}  // namespace
}  // namespace zeb

ZEB_GENERATOR(TRNG, zeb::TrngState)
