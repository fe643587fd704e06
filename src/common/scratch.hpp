// Memory from the core library: for what a task or a stream owns, and working memory of one call.
#pragma once
#include <cstddef>
#include <cstdint>
#include <utility>

#include "core/core.h"

namespace wex {

// Room for `count` times `each` elements, or null when there is none, also when their size in bytes cannot be told.
template <class T> T* allocate(std::int64_t count, std::int64_t each = 1) {
    constexpr std::uint64_t MOST = PTRDIFF_MAX / sizeof(T);
    std::uint64_t elements;
    if (__builtin_mul_overflow(std::uint64_t(count), std::uint64_t(each), &elements) || elements > MOST) return nullptr;
    return static_cast<T*>(wex_serv_allocate(std::size_t(elements) * sizeof(T), 128));
}

// Room for as many elements, released at the end of the scope. False when there is no memory.
template <class T> class Scratch {
    T* elements;

  public:
    explicit Scratch(std::int64_t count, std::int64_t each = 1) : elements(allocate<T>(count, each)) {}
    ~Scratch() { wex_serv_deallocate(elements); }
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;
    void swap(Scratch& other) { std::swap(elements, other.elements); }

    explicit operator bool() const { return elements; }
    T* data() const { return elements; }
    T& operator[](std::int64_t i) const { return elements[i]; }
};

}  // namespace wex
