// Working memory of one call.
#pragma once
#include <cstdint>

#include "core/core.h"

namespace df {

// Room for `count` elements, released at the end of the scope. False when there is no memory.
template <class T> class Scratch {
    T* elements;

  public:
    explicit Scratch(std::int64_t count)
        : elements(static_cast<T*>(wex_serv_allocate(std::size_t(count) * sizeof(T), 128))) {}
    ~Scratch() { wex_serv_deallocate(elements); }
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;

    explicit operator bool() const { return elements; }
    T* data() const { return elements; }
    T& operator[](std::int64_t i) const { return elements[i]; }
};

}  // namespace df
