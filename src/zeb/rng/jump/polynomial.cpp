// x^k modulo the characteristic polynomial of a linear generator: squarings, and one word of the quotient at a time.
#include "zeb/rng/jump/polynomial.hpp"

#include <wex/zeb.h>

#include <algorithm>

#include "common/scratch.hpp"

namespace {

// r = r^2 x^odd: the coefficients move to the even places, or to the odd ones.
void square(std::uint64_t* r, int words, bool odd) {
    constexpr std::uint64_t EVEN = 0x5555555555555555;
    for (int i = words - 1; i >= 0; --i) {
        const std::uint64_t word = r[i];
        r[2 * i + 1] = _pdep_u64(word >> 32, EVEN) << odd;
        r[2 * i] = _pdep_u64(word, EVEN) << odd;
    }
}

}  // namespace

std::int32_t __zebPolyRem(std::int64_t count, std::int64_t d, std::int32_t nterms, const std::int32_t* exponents,
                          std::int32_t words, std::uint32_t* out) {
    const std::uint64_t k = std::uint64_t(count);
    if (k < std::uint64_t(d)) {
        std::fill_n(out, std::max(words, 0), 0);
        out[k / 32] = std::uint32_t(1) << k % 32;
        return ZEB_OK;
    }
    // With p = P x^shift the leading term stands alone in word `size`. x^(k + shift) mod p is x^shift (x^k mod P).
    const int size = int((d + 63) / 64), shift = int(64 * size - d), padded = size / 8 * 8 + 8;
    const wex::Scratch<std::uint64_t> memory(size + 2 * padded);
    if (!memory) return ZEB_NO_MEMORY;
    std::fill_n(memory.data(), size + 2 * padded, 0);
    std::uint64_t *p = memory.data(), *r = p + padded;
    for (std::int32_t i = 0; i < nterms; ++i) {
        const std::int64_t place = exponents[i] + shift;
        p[place / 64] ^= std::uint64_t(1) << place % 64;
    }
    p[size] = 1;  // also when it is not listed

    const auto add_multiple = zeb::fastest_add_multiple();
    const auto power = static_cast<unsigned __int128>(k) + shift;
    r[0] = 1;
    for (int bit = 64; bit >= 0; --bit) {
        square(r, size, power >> bit & 1);
        for (int i = 2 * size - 1; i >= size; --i) {
            // A polynomial with terms close below its leading one brings something back into the word.
            while (r[i]) add_multiple(r + i - size, p, padded, r[i]);
        }
    }
    for (int i = 0; i < (d + 31) / 32; ++i) {
        const int place = shift + 32 * i;
        const std::uint64_t* word = r + place / 64;
        out[i] = std::uint32_t(word[0] >> place % 64 | word[1] << 1 << (63 - place % 64));
    }
    return ZEB_OK;
}
