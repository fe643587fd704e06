// Gathering scattered elements into an array, and scattering an array. Elements move bit for bit; nothing is computed.
#include <algorithm>

#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"

namespace juv {
namespace {

// Calls f with the count and the masks or indices in the width that the caller uses.
template <class F> void with_entries(std::int64_t n, const void* entries, Width width, F f) {
    if (width == 1)
        f(std::int32_t(n), static_cast<const std::int32_t*>(entries));
    else
        f(n, static_cast<const std::int64_t*>(entries));
}

// Calls move(i, k) for each i whose mask entry is set, where k counts them. Collecting the places first, without a
// branch, spares the processor its guesses on irregular masks.
template <class Move> void for_each_set(std::int64_t n, const void* mask, Width width, Move move) {
    with_entries(n, mask, width, [&](std::int64_t n, auto* entry) {
        constexpr int BLOCK = 256;
        std::int64_t k = 0;
        for (std::int64_t start = 0; start < n; start += BLOCK) {
            std::int32_t places[BLOCK], count = 0;
            const int size = int(std::min<std::int64_t>(BLOCK, n - start));
            for (int i = 0; i < size; ++i) {
                places[count] = i;
                count += entry[start + i] != 0;
            }
            for (int i = 0; i < count; ++i) move(start + places[i], k++);
        }
    });
}

template <class T> void pack_stride(std::int64_t n, const T* a, std::int64_t inc, T* y, Width width) {
    if (width == 1) n = std::int32_t(n), inc = std::int32_t(inc);
    for (std::int64_t i = 0; i < n; ++i) y[i] = a[i * inc];
}
template <class T> void unpack_stride(std::int64_t n, const T* a, T* y, std::int64_t inc, Width width) {
    if (width == 1) n = std::int32_t(n), inc = std::int32_t(inc);
    for (std::int64_t i = 0; i < n; ++i) y[i * inc] = a[i];
}

template <class T> void pack_mask(std::int64_t n, const T* a, const void* mask, T* y, Width width) {
    for_each_set(n, mask, width, [=](std::int64_t i, std::int64_t k) { y[k] = a[i]; });
}
template <class T> void unpack_mask(std::int64_t n, const T* a, T* y, const void* mask, Width width) {
    for_each_set(n, mask, width, [=](std::int64_t i, std::int64_t k) { y[i] = a[k]; });
}

template <class T> void pack_index(std::int64_t n, const T* a, const void* index, T* y, Width width) {
    with_entries(n, index, width, [=](std::int64_t n, auto* place) {
        for (std::int64_t i = 0; i < n; ++i) y[i] = a[place[i]];
    });
}
template <class T> void unpack_index(std::int64_t n, const T* a, T* y, const void* index, Width width) {
    with_entries(n, index, width, [=](std::int64_t n, auto* place) {
        for (std::int64_t i = 0; i < n; ++i) y[place[i]] = a[i];
    });
}

}  // namespace

#define JUV_PACKING(t, T)                              \
    JUV_KERNELS(t##PackI, 3, 3, 3, pack_stride<T>)     \
    JUV_KERNELS(t##PackM, 3, 3, 3, pack_mask<T>)       \
    JUV_KERNELS(t##PackV, 3, 3, 3, pack_index<T>)      \
    JUV_KERNELS(t##UnpackI, 3, 3, 3, unpack_stride<T>) \
    JUV_KERNELS(t##UnpackM, 3, 3, 3, unpack_mask<T>)   \
    JUV_KERNELS(t##UnpackV, 3, 3, 3, unpack_index<T>)
JUV_PACKING(s, float)
JUV_PACKING(d, double)
JUV_PACKING(c, c32)
JUV_PACKING(z, c64)
#undef JUV_PACKING

}  // namespace juv
