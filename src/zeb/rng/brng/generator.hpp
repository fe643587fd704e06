// What the generators share. A generator is the record of its streams, derived from StreamState, with these operations:
//
//   seed(words)                 words is a span of the caller's seed words, perhaps empty
//   leapfrog(k, streams), skip_ahead(count)   where the generator offers them; they may return a status
//   can_skip(n)                 whether a distance may have n words, where that matters
//   ready(n)                    a status that refuses a request, where there is one
//   fill(n, out)                writes the next n numbers through out.write; it may return a status
//   uniform(a, b)               what makes a number between a and b of a word; once for doubles, once for floats
//   valid()                     whether a record from outside the process is one that fill can go on from
//   OutputWord                  the type of the words that the caller gets
//
// Its bytes are also what a saved stream holds: the layout of a record never changes. ZEB_GENERATOR exports it all.
#pragma once
#include <wex/zeb.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>
#include <type_traits>

#include "zeb/rng/stream/registry.hpp"

namespace zeb {

using Seeds = std::span<const std::uint32_t>;

// The number of a stream's generator within its family.
inline std::int32_t member_of(const StreamState& stream) { return GeneratorId(stream.Brng).member; }

// ---- From words to numbers ----

// A word as a number. For 32 unsigned bits as a double, in the bits of 2^52 + word, this is twice as fast as a cast.
template <class T> T number(auto word) {
    if constexpr (std::is_same_v<T, double> && std::is_same_v<decltype(word), std::uint32_t>)
        return std::bit_cast<double>(0x4330000000000000 | word) - 0x1p52;
    else
        return T(word);
}

// The word itself.
struct Raw {
    auto operator()(auto word) const { return word; }
};

// scale x + shift, rounded once.
template <class T> struct Fused {
    T scale, shift;
    T operator()(auto word) const { return std::fma(number<T>(word), scale, shift); }
};

// scale x + shift in double precision, product and sum each rounded.
struct TwoRoundings {
    double scale, shift;
    double operator()(auto word) const { return number<double>(word) * scale + shift; }
};

// Where the numbers of one call go.
template <class T, class Map> struct Output {
    T* next;
    Map map;

    // Writes the next `count` numbers, made of word(0), word(1), ...
    template <class Word> [[gnu::always_inline]] void write(int count, const Word& word) {
        T* __restrict to = next;
        for (int i = 0; i < count; ++i) to[i] = T(map(word(i)));
        next += count;
    }
};

// ---- Entries ----

// The status of an operation; those that cannot fail return nothing.
template <class Operation> std::int32_t status_of(const Operation& operation) {
    if constexpr (std::is_void_v<decltype(operation())>)
        return operation(), ZEB_OK;
    else
        return operation();
}

template <class Generator>
std::int32_t init_stream(std::int32_t method, StreamState* stream, std::int32_t n, const std::uint32_t* params) {
    auto& generator = static_cast<Generator&>(*stream);
    switch (method) {
        case 0:
            return status_of([&] { return generator.seed(Seeds(params, std::max(n, 0))); });
        case 1:
            if constexpr (requires { generator.leapfrog(0u, 0); })
                return status_of([&] { return generator.leapfrog(*params, n); });
            return ZEB_NO_LEAPFROG;
        case 2:
            if constexpr (requires { generator.can_skip(n); }) {
                if (!generator.can_skip(n)) return ZEB_NO_SKIP_AHEAD;
            }
            if constexpr (requires { generator.skip_ahead(std::uint64_t(0)); })
                return status_of([&] { return generator.skip_ahead(params[0] | std::uint64_t(params[1]) << 32); });
            return ZEB_NO_SKIP_AHEAD;
    }
    return ZEB_BAD_METHOD;
}

template <class Generator, class T, class Map>
std::int32_t draw(StreamState* stream, std::int32_t n, T* r, const Map& map) {
    auto& generator = static_cast<Generator&>(*stream);
    if constexpr (requires { generator.ready(n); }) {
        if (std::int32_t status = generator.ready(n)) return status;
    }
    if (n <= 0) return ZEB_OK;
    return status_of([&] { return generator.fill(n, Output<T, Map>{r, map}); });
}

#define ZEB_GENERATOR(NAME, GENERATOR)                                                                     \
    namespace zeb {                                                                                        \
    bool valid_##NAME(const StreamState& stream) { return static_cast<const GENERATOR&>(stream).valid(); } \
    }                                                                                                      \
                                                                                                           \
    std::int32_t __zebBRng##NAME##InitStream(std::int32_t method, StreamState* stream, std::int32_t n,     \
                                             const std::uint32_t* params) {                                \
        return zeb::init_stream<GENERATOR>(method, stream, n, params);                                     \
    }                                                                                                      \
    std::int32_t __zebsBRng##NAME(StreamState* stream, std::int32_t n, float* r, float a, float b) {       \
        return zeb::draw<GENERATOR>(stream, n, r, GENERATOR::uniform(a, b));                               \
    }                                                                                                      \
    std::int32_t __zebdBRng##NAME(StreamState* stream, std::int32_t n, double* r, double a, double b) {    \
        return zeb::draw<GENERATOR>(stream, n, r, GENERATOR::uniform(a, b));                               \
    }                                                                                                      \
    std::int32_t __zebiBRng##NAME(StreamState* stream, std::int32_t n, std::uint32_t* r) {                 \
        return zeb::draw<GENERATOR>(stream, n, reinterpret_cast<GENERATOR::OutputWord*>(r), zeb::Raw());   \
    }

}  // namespace zeb
