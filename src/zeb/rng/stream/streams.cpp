// Creating, splitting, copying and deleting streams. What a generator does with its state is behind its record.
#include <algorithm>
#include <cstring>

#include "common/scratch.hpp"
#include "zeb/rng/stream/registry.hpp"

using namespace zeb;

namespace {

std::int32_t allocate_stream(StreamState** stream, BrngId id, const BrngProperties& generator) {
    *stream = reinterpret_cast<StreamState*>(wex::allocate<char>(generator.StateSize));
    if (!*stream) return ZEB_NO_MEMORY;
    std::memset(static_cast<void*>(*stream), 0, generator.StateSize);  // all of it goes into the saved form
    **stream = {id, 1, {}, nullptr};
    return ZEB_OK;
}

// How many bytes of its state tell a stream's place in its sequence. The parameters behind them, such as the multiplier
// of a stream that was split, stay with their stream.
std::size_t place_bytes(const GeneratorId& id) {
    const std::size_t whole = id.state_bytes();
    switch (id.family()) {
        case ZEB_WH:
            return 16;
        case ZEB_SOBOL:
        case ZEB_NIEDERR:
        case ZEB_SFMT19937:
        case ZEB_ARS5:
        case ZEB_PHILOX4X32X10:
            return whole;
        default:
            return std::min(whole, std::size_t(id.properties().SeedCount) * id.properties().OutWordBytes);
    }
}

}  // namespace

std::int32_t __zebNewStreamEx(StreamState** stream, BrngId id, std::int32_t n, const std::uint32_t* params) {
    const GeneratorId generator(id);
    if (!generator.valid() || generator.is_source()) return ZEB_BAD_GENERATOR;
    if (std::int32_t status = allocate_stream(stream, id, generator.properties())) return status;
    return generator.properties().InitStream(0, *stream, n, params);
}

std::int32_t __zebDeleteStream(StreamState** stream) {
    if (!*stream) return ZEB_OK;
    __zebDeleteChunks(*stream);
    wex_serv_deallocate(*stream);
    *stream = nullptr;
    return ZEB_OK;
}

std::int32_t __zebCopyStream(StreamState** copy, const StreamState* source) {
    const GeneratorId generator(source->Brng);
    if (!generator.valid()) return ZEB_BAD_GENERATOR;
    if (std::int32_t status = allocate_stream(copy, source->Brng, generator.properties())) return status;
    std::memcpy(static_cast<void*>(*copy), source, generator.properties().StateSize);
    (*copy)->Chunks = nullptr;
    return __zebCopyChunks(*copy, source);
}

std::int32_t __zebCopyStreamState(StreamState* target, const StreamState* source) {
    if (target == source) return ZEB_OK;
    const GeneratorId from(source->Brng), to(target->Brng);
    if (from.family() != to.family()) return ZEB_BAD_GENERATOR;
    if (from.family() == ZEB_WH && from.member != to.member) return ZEB_BAD_GENERATOR;  // values of other moduli
    std::memcpy(target + 1, source + 1, place_bytes(from));
    __zebDeleteChunks(target);
    return __zebCopyChunks(target, source);
}

std::int32_t __zebLeapfrogStream(StreamState* stream, std::uint32_t k, std::int32_t nstreams) {
    if (nstreams < 0) return ZEB_BAD_STREAM_COUNT;
    return GeneratorId(stream->Brng).properties().InitStream(1, stream, nstreams, &k);
}

std::int32_t __zebSkipAheadStream(StreamState* stream, std::uint64_t nskip) {
    const std::uint32_t words[] = {std::uint32_t(nskip), std::uint32_t(nskip >> 32)};
    return GeneratorId(stream->Brng).properties().InitStream(2, stream, 2, words);
}

BrngId __zebGetStreamStateBrng(const StreamState* stream) { return stream->Brng; }

std::int32_t __zebAllocateStream(StreamState** stream, const BrngProperties* table, BrngId id, std::int32_t index,
                                 std::int32_t member) {
    if (std::int32_t status = __zebIsBrngValid(table, index, member)) return status;
    return allocate_stream(stream, id, table[index]);
}
