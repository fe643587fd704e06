// How many of x[low] ... x[high - 1] are not above s: the one place of data fitting where vectors are written out,
// since comparing a whole bucket at once is several times as fast as halving it.
#pragma once
#include <cstdint>

#ifndef WEX_PORTABLE
#include <immintrin.h>
#endif

namespace df {

#ifdef WEX_PORTABLE

template <class T> std::int64_t count_sites(const T* x, std::int64_t low, std::int64_t high, T s) {
    std::int64_t count = 0;
    for (std::int64_t i = low; i < high; ++i) count += x[i] <= s;
    return count;
}

#else

inline std::int64_t count_sites(const double* x, std::int64_t low, std::int64_t high, double s) {
    const __m512d limit = _mm512_set1_pd(s);
    std::int64_t count = 0;
    for (; low < high; low += 8) {
        const __mmask8 inside = high - low >= 8 ? 0xFF : (1u << (high - low)) - 1;
        const __m512d sites = _mm512_maskz_loadu_pd(inside, x + low);
        count += __builtin_popcount(_mm512_mask_cmp_pd_mask(inside, sites, limit, _CMP_LE_OQ));
    }
    return count;
}
inline std::int64_t count_sites(const float* x, std::int64_t low, std::int64_t high, float s) {
    const __m512 limit = _mm512_set1_ps(s);
    std::int64_t count = 0;
    for (; low < high; low += 16) {
        const __mmask16 inside = high - low >= 16 ? 0xFFFF : (1u << (high - low)) - 1;
        const __m512 sites = _mm512_maskz_loadu_ps(inside, x + low);
        count += __builtin_popcount(_mm512_mask_cmp_ps_mask(inside, sites, limit, _CMP_LE_OQ));
    }
    return count;
}

#endif

}  // namespace df
