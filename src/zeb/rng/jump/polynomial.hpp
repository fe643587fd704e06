// Polynomials over GF(2): the coefficient of x^i is bit i mod 64 of word i / 64.
#pragma once
#include <immintrin.h>

#include <bit>
#include <cstdint>

namespace zeb {

// sum += q p. Both have `words` words, a multiple of 8, and the top of p leaves room for the product.
using AddMultiple = void(std::uint64_t* sum, const std::uint64_t* p, int words, std::uint64_t q);

// With carry-less multiplication on 512 bits. Products take two words: those of p's odd words begin one word higher.
[[gnu::target("avx512f,vpclmulqdq")]] inline void add_multiple_512(std::uint64_t* sum, const std::uint64_t* p,
                                                                   int words, std::uint64_t q) {
    const __m512i factor = _mm512_set1_epi64(std::int64_t(q));
    __m512i before = _mm512_setzero_si512();
    for (int i = 0; i < words; i += 8) {
        const __m512i part = _mm512_loadu_si512(p + i), odd = _mm512_clmulepi64_epi128(part, factor, 0x01);
        const __m512i even = _mm512_clmulepi64_epi128(part, factor, 0x00);
        const __m512i higher = __builtin_shufflevector(before, odd, 7, 8, 9, 10, 11, 12, 13, 14);
        _mm512_storeu_si512(sum + i, _mm512_loadu_si512(sum + i) ^ even ^ higher);
        before = odd;
    }
}

// The same on 128 bits.
[[gnu::target("pclmul")]] inline void add_multiple_128(std::uint64_t* sum, const std::uint64_t* p, int words,
                                                       std::uint64_t q) {
    auto at = [](const std::uint64_t* word) { return reinterpret_cast<__m128i*>(const_cast<std::uint64_t*>(word)); };
    const __m128i factor = _mm_set1_epi64x(std::int64_t(q));
    __m128i before = _mm_setzero_si128();
    for (int i = 0; i < words; i += 2) {
        const __m128i part = _mm_loadu_si128(at(p + i)), odd = _mm_clmulepi64_si128(part, factor, 0x01);
        const __m128i even = _mm_clmulepi64_si128(part, factor, 0x00);
        const __m128i higher = __builtin_shufflevector(before, odd, 1, 2);
        _mm_storeu_si128(at(sum + i), _mm_loadu_si128(at(sum + i)) ^ even ^ higher);
        before = odd;
    }
}

// For any processor, one term of q at a time.
inline void add_multiple_plain(std::uint64_t* sum, const std::uint64_t* p, int words, std::uint64_t q) {
    for (; q; q &= q - 1) {
        const int shift = std::countr_zero(q);
        sum[0] ^= p[0] << shift;
        for (int i = 1; i < words; ++i) sum[i] ^= p[i] << shift | p[i - 1] >> 1 >> (63 - shift);
    }
}

inline AddMultiple* fastest_add_multiple() {
    if (__builtin_cpu_supports("avx512f") && __builtin_cpu_supports("vpclmulqdq")) return add_multiple_512;
    return __builtin_cpu_supports("pclmul") ? add_multiple_128 : add_multiple_plain;
}

}  // namespace zeb
