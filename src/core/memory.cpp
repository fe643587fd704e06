// Aligned memory.
#include <cstdlib>
#include <cstring>

#include "core/core.h"

void* wex_serv_allocate(std::size_t bytes, std::size_t alignment) {
    if (bytes > SIZE_MAX - alignment) return nullptr;
    // std::aligned_alloc takes whole multiples of the alignment; an empty block gets one, so that null means failure.
    std::size_t whole = (bytes + alignment - 1) / alignment * alignment;
    return std::aligned_alloc(alignment, whole ? whole : alignment);
}

void wex_serv_deallocate(void* block) { std::free(block); }

int wex_serv_memcpy_s(void* to, std::size_t size, const void* from, std::size_t count) {
    if (count > size) return -1;
    if (count) std::memcpy(to, from, count);
    return 0;
}
