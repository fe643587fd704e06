// What the sums are made of: vectors, as the compiler knows them for either backend.
#pragma once
#include <immintrin.h>

#include <cstring>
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
template <class T> Vector<double> load_widened(const T* from) {
    typename PartOf<T>::Type part;
    std::memcpy(&part, from, sizeof part);
    return __builtin_convertvector(part, Vector<double>);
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

}  // namespace ss
