// Locks and the environment.
#include <immintrin.h>

#include <atomic>
#include <cstdlib>
#include <cstring>

#include "core/core.h"

void wex_serv_lock(std::uint32_t* word) {
    std::atomic_ref<std::uint32_t> lock(*word);
    while (lock.exchange(1, std::memory_order_acquire)) {
        while (lock.load(std::memory_order_relaxed)) _mm_pause();
    }
}

void wex_serv_unlock(std::uint32_t* word) { std::atomic_ref(*word).store(0, std::memory_order_release); }

int wex_serv_getenv(const char* name, char* buffer, int size) {
    const char* value = std::getenv(name);
    if (!value) return -1;
    std::size_t length = std::strlen(value);
    if (length >= std::size_t(size)) return -1;
    std::memcpy(buffer, value, length + 1);
    return int(length);
}
