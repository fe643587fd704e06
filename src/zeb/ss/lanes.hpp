// What the sums are made of: vectors, as the compiler knows them for either backend.
#pragma once
#include <immintrin.h>

#include <cmath>
#include <cstdint>
#include <cstring>
#include <type_traits>
#include <utility>

namespace ss {

#ifdef WEX_PORTABLE
constexpr int VECTOR_BYTES = 32;
#else
constexpr int VECTOR_BYTES = 64;
#endif
template <class T> struct VectorOf { typedef T Type __attribute__((vector_size(VECTOR_BYTES))); };
template <class T> using Vector = typename VectorOf<T>::Type;
template <class T> constexpr int LANES = VECTOR_BYTES / sizeof(T);

template <class T> Vector<T> load(const T* from) {
    Vector<T> v;
    std::memcpy(&v, from, sizeof v);
    return v;
}
template <class T> void store(Vector<T> v, T* to) { std::memcpy(to, &v, sizeof v); }

// An integer for each lane: whether to take it, or a place.
template <class T> using Integers = decltype(Vector<T>{} != Vector<T>{});

// x - y in some lanes. In the others y is 0, and so is the result, while x may be anything: not even flags tell of it.
template <class T> Vector<T> difference_where(Integers<T> chosen, Vector<T> x, Vector<T> y) {
#if defined WEX_PORTABLE || defined __clang__
    return (chosen ? x : Vector<T>{}) - y;
#else
    return chosen ? x - y : Vector<T>{};  // g++ makes one instruction of it, which leaves the other lanes alone
#endif
}

// Whether a lane is one of the first `count`.
template <class T> Integers<T> among_first(int count) {
    Integers<T> lane;
    for (int l = 0; l < LANES<T>; ++l) lane[l] = l;
    return lane < count;
}
// The numbers of chosen lanes, and zeros for the others, which are not read.
#ifdef WEX_PORTABLE
inline Vector<float> load_where(Integers<float> chosen, const float* from) {
    return _mm256_maskload_ps(from, __m256i(chosen));
}
inline Vector<double> load_where(Integers<double> chosen, const double* from) {
    return _mm256_maskload_pd(from, __m256i(chosen));
}
#else
inline Vector<float> load_where(Integers<float> chosen, const float* from) {
    return _mm512_maskz_loadu_ps(_mm512_movepi32_mask(__m512i(chosen)), from);
}
inline Vector<double> load_where(Integers<double> chosen, const double* from) {
    return _mm512_maskz_loadu_pd(_mm512_movepi64_mask(__m512i(chosen)), from);
}
#endif

// In each lane the number at a place of v.
#ifdef WEX_PORTABLE
inline Vector<float> at_places(Vector<float> v, Integers<float> places) {
    return _mm256_permutevar8x32_ps(v, __m256i(places));
}
inline Vector<double> at_places(Vector<double> v, Integers<double> places) {
    const Integers<double> halves = 2 * places + ((2 * places + 1) << 32);
    return Vector<double>(_mm256_permutevar8x32_ps(__m256(v), __m256i(halves)));
}
#else
inline Vector<float> at_places(Vector<float> v, Integers<float> places) {
    return _mm512_permutexvar_ps(__m512i(places), v);
}
inline Vector<double> at_places(Vector<double> v, Integers<double> places) {
    return _mm512_permutexvar_pd(__m512i(places), v);
}
#endif

// As many numbers as there are doubles in a vector.
template <class T> struct PartOf { typedef T Type __attribute__((vector_size(LANES<double> * sizeof(T)))); };
inline Vector<double> widened(PartOf<double>::Type part) { return part; }
inline Vector<double> widened(PartOf<float>::Type part) {
#ifdef WEX_PORTABLE
    return __builtin_convertvector(part, Vector<double>);
#else
    return _mm512_cvtps_pd(__m256(part));  // g++ 12 would make five instructions of it
#endif
}
template <class T> Vector<double> load_widened(const T* from) {
    typename PartOf<T>::Type part;
    std::memcpy(&part, from, sizeof part);
    return widened(part);
}
// All numbers of a vector as doubles, one half added to the other where there are twice as many.
inline Vector<double> folded(Vector<double> v) { return v; }
inline Vector<double> folded(Vector<float> v) {
    return [&]<int... I>(std::integer_sequence<int, I...>) {
        return widened(__builtin_shufflevector(v, v, I...)) +
               widened(__builtin_shufflevector(v, v, (I + LANES<double>)...));
    }
    (std::make_integer_sequence<int, LANES<double>>());
}
// One number, or as many as there are doubles in a vector.
template <class Real, class T> Real read(const T* from) {
    if constexpr (std::is_arithmetic_v<Real>)
        return *from;
    else
        return load_widened(from);
}
template <class Real, class T> void write(Real x, T* to) {
    if constexpr (std::is_arithmetic_v<Real>) {
        *to = T(x);
    } else {
        const auto part = __builtin_convertvector(x, typename PartOf<T>::Type);
        std::memcpy(to, &part, sizeof part);
    }
}
inline double total_of(Vector<double> v) {
    double lanes[LANES<double>];
    store<double>(v, lanes);
    for (int half = LANES<double> / 2; half >= 1; half /= 2)
        for (int k = 0; k < half; ++k) lanes[k] += lanes[k + half];
    return lanes[0];
}

// The lower or upper halves of two vectors, lane by lane in turn: a0 b0 a1 b1 ...
template <class T, bool UPPER> Vector<T> interleave(Vector<T> a, Vector<T> b) {
    return [&]<int... I>(std::integer_sequence<int, I...>) {
        return __builtin_shufflevector(a, b, (I / 2 + UPPER * LANES<T> / 2 + I % 2 * LANES<T>)...);
    }
    (std::make_integer_sequence<int, LANES<T>>());
}

// What formulas for numbers and for vectors call.
using std::isfinite;
using std::sqrt;
inline Integers<double> isfinite(Vector<double> v) {
    constexpr std::int64_t INFINITE = 0x7FF0'0000'0000'0000;
    return (Integers<double>(v) & INFINITE) != INFINITE;
}
inline Vector<double> sqrt(Vector<double> v) {
    for (int l = 0; l < LANES<double>; ++l) v[l] = std::sqrt(v[l]);
    return v;
}

}  // namespace ss
