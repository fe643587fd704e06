// Chunks as the library sees them.
#pragma once
#include <wex/zeb.h>

#include <cstddef>

#include "core/core.h"

namespace zeb {

// Memory that streams and chunks take over, or null.
inline void* allocate(std::size_t bytes) { return wex_serv_allocate(bytes, 128); }

// The newest chunk with this id, or null.
const StreamChunk* find_chunk(const StreamState& stream, std::uint32_t id);

// Adds a chunk that was read from outside. It shares data only when they are the same, byte for byte. In any case the
// block belongs to the library afterwards.
std::int32_t adopt_chunk(StreamState& stream, std::uint32_t id, const std::uint64_t key[2], void* data,
                         std::uint32_t size);

}  // namespace zeb
