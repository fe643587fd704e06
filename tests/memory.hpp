// The library's memory, which runs out when a test says so. For one file of a test program.
#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "core/core.h"

inline std::atomic<std::int64_t> allocations_left = INT64_MAX, blocks = 0;  // what it may still take, and what it holds

extern "C" void* wex_serv_allocate(std::size_t bytes, std::size_t alignment) {
    if (allocations_left-- <= 0) return nullptr;
    void* const block = std::aligned_alloc(alignment, (bytes + alignment) / alignment * alignment);
    if (block) ++blocks;
    return block;
}
extern "C" void wex_serv_deallocate(void* block) {
    if (block) --blocks;
    std::free(block);
}

// Runs operation() with no memory, then with one block, and so on, until its status is not `no_memory`, and returns
// that.
template <class Operation> int until_memory_lasts(int no_memory, const Operation& operation) {
    for (int allowed = 0;; ++allowed) {
        allocations_left = allowed;
        const int status = operation();
        allocations_left = INT64_MAX;
        if (status != no_memory) return status;
    }
}
