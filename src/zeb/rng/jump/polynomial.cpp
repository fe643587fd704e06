// x^k modulo the characteristic polynomial of a linear generator: squarings, and one word of the quotient at a time.
#include "zeb/rng/jump/polynomial.hpp"

#include <wex/zeb.h>

#include <algorithm>
#include <bit>
#include <utility>

#include "common/scratch.hpp"

namespace {

// r = r^2: a zero between every two coefficients.
void square(std::uint64_t* r, int words) {
    for (int i = words - 1; i >= 0; --i) {
        constexpr std::uint64_t EVEN = 0x5555555555555555;
        const std::uint64_t word = r[i];
        r[2 * i + 1] = _pdep_u64(word >> 32, EVEN);
        r[2 * i] = _pdep_u64(word, EVEN);
    }
}

// r = r x^bits, 0 < bits < 64.
void shift_left(std::uint64_t* r, int words, int bits) {
    for (int i = words - 1; i > 0; --i) r[i] = r[i] << bits | r[i - 1] >> (64 - bits);
    r[0] <<= bits;
}
void shift_right(std::uint64_t* r, int words, int bits) {
    for (int i = 0; i < words - 1; ++i) r[i] = r[i] >> bits | r[i + 1] << (64 - bits);
    r[words - 1] >>= bits;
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
    // Computed modulo P x^shift, whose leading term x^(64 size) begins a word; p is the rest of it.
    const int size = int((d + 63) / 64), shift = int(64 * size - d), even = (size + 1) / 2 * 2;
    const wex::Scratch<std::uint64_t> memory(even + 2 * size + 2);
    if (!memory) return ZEB_NO_MEMORY;
    std::fill_n(memory.data(), even + 2 * size + 2, 0);
    std::uint64_t *p = memory.data(), *r = p + even;
    for (std::int32_t i = 0; i < nterms; ++i) {
        const std::int64_t e = exponents[i] + shift;
        if (exponents[i] != d) p[e / 64] ^= std::uint64_t(1) << e % 64;
    }

    zeb::AddMultiple* add_multiple =
        __builtin_cpu_supports("pclmul") ? zeb::add_multiple_fast : zeb::add_multiple_plain;
    auto reduce = [&](int from) {
        for (int i = from; i >= size; --i) {
            // A polynomial with terms close below its leading one brings something back into the word.
            while (std::uint64_t quotient = std::exchange(r[i], 0)) add_multiple(r + i - size, p, even, quotient);
        }
    };
    r[0] = 1;
    for (int bit = std::bit_width(k) - 1; bit >= 0; --bit) {
        square(r, size);
        if (k >> bit & 1) shift_left(r, 2 * size, 1);
        reduce(2 * size - 1);
    }
    if (shift) {
        // The remainder modulo P, from that of r x^shift modulo P x^shift.
        shift_left(r, size + 1, shift);
        reduce(size);
        shift_right(r, size, shift);
    }
    std::copy_n(reinterpret_cast<const std::uint32_t*>(r), (d + 31) / 32, out);
    return ZEB_OK;
}
