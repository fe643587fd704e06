// Chunks as the library sees them.
#pragma once
#include <wex/zeb.h>

#include <cstdint>

namespace zeb {

// The library's own chunks. Other ids are the callers'.
enum ChunkId : std::uint32_t {
    SOBOL_DIRECTIONS = 9,  // the only one that streams share: it is never written to
    NIEDERREITER_DATA = 10,
    SOBOL_POINT = 13,
    LAST_OWN_CHUNK = 13
};

// The newest chunk with this id, or null.
const StreamChunk* find_chunk(const StreamState& stream, std::uint32_t id);

// Adds a chunk that was read from outside. It shares data only when they are the same, byte for byte. In any case the
// block belongs to the library afterwards.
std::int32_t adopt_chunk(StreamState& stream, std::uint32_t id, const std::uint64_t key[2], void* data,
                         std::uint32_t size);

}  // namespace zeb
