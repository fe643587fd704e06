// Polynomials over GF(2): the coefficient of x^i is bit i mod 64 of word i / 64.
#pragma once
#include <immintrin.h>

#include <cstdint>

namespace zeb {

// sum += q p, where p has an even number of words and `sum` one more.
using AddMultiple = void(std::uint64_t* sum, const std::uint64_t* p, int words, std::uint64_t q);

// With the processor's carry-less multiplication, two words of p at a time.
[[gnu::target("pclmul")]] inline void add_multiple_fast(std::uint64_t* sum, const std::uint64_t* p, int words,
                                                        std::uint64_t q) {
    auto at = [](auto* word) { return reinterpret_cast<__m128i*>(const_cast<std::uint64_t*>(word)); };
    const __m128i factor = _mm_cvtsi64_si128(std::int64_t(q));
    __m128i carry = _mm_setzero_si128();  // into the next word, in its low half
    for (int i = 0; i < words; i += 2) {
        const __m128i pair = _mm_loadu_si128(at(p + i));
        const __m128i low = _mm_clmulepi64_si128(pair, factor, 0x00), high = _mm_clmulepi64_si128(pair, factor, 0x01);
        const __m128i product = _mm_xor_si128(_mm_xor_si128(low, carry), _mm_slli_si128(high, 8));
        _mm_storeu_si128(at(sum + i), _mm_xor_si128(_mm_loadu_si128(at(sum + i)), product));
        carry = _mm_srli_si128(high, 8);
    }
    sum[words] ^= std::uint64_t(_mm_cvtsi128_si64(carry));
}

// For processors without it, one bit of q at a time.
inline void add_multiple_plain(std::uint64_t* sum, const std::uint64_t* p, int words, std::uint64_t q) {
    for (int bit = 0; bit < 64; ++bit) {
        if (!(q >> bit & 1)) continue;
        for (int i = 0; i < words; ++i) sum[i] ^= p[i] << bit;
        for (int i = 0; bit && i < words; ++i) sum[i + 1] ^= p[i] >> (64 - bit);
    }
}

}  // namespace zeb
