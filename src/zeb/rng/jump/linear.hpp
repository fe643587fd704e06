// Skip-ahead of generators whose step is linear over GF(2) and whose state is a window of 32-bit words.
#pragma once
#include <wex/zeb.h>

#include <algorithm>
#include <cstdint>
#include <span>

namespace zeb {

template <class State> State& as(StreamState* stream) { return static_cast<State&>(*stream); }
template <class State> const State& as(const StreamState* stream) { return static_cast<const State&>(*stream); }

// Takes numbers and keeps none.
struct Nowhere {
    void write(int, const auto&) {}
};

// Skips `count` numbers: a few are drawn, since that takes less time than a jump. `polynomial` lists the exponents in
// the characteristic polynomial of the step. The state has
//   fill(n, out)             draws n numbers
//   Words, Position          a window, oldest first, and how many of its words are handed out; during the jump a ring
//                            that begins at Position
//   step()                   replaces the oldest words by the next ones
//   skip_in_window(count, extra)  skips what the window still holds; true when that was all. Else count becomes the
//                            number of steps to go, with what land needs to know in `extra`
//   land(extra)              completes the state after the jump
template <class State> std::int32_t jump(State& stream, std::uint64_t count, std::span<const std::int32_t> polynomial) {
    constexpr int N = sizeof(State::Words) / sizeof(std::uint32_t);
    constexpr int FEW = 1 << 21;
    if (count < FEW) {
        stream.fill(int(count), Nowhere());
        return ZEB_OK;
    }
    return __zeb_SkipAheadSWin(
        &stream, nullptr,
        [](StreamState* to, const StreamState* from, std::int32_t) {
            // Oldest word to oldest word.
            const int shift = (as<State>(from).Position - as<State>(to).Position + N) % N;
            std::uint32_t* x = as<State>(to).Words;
            const std::uint32_t* y = as<State>(from).Words;
            for (int i = 0; i < N - shift; ++i) x[i] ^= y[i + shift];
            for (int i = N - shift; i < N; ++i) x[i] ^= y[i + shift - N];
        },
        [](StreamState* to, const StreamState* from, std::int32_t) { as<State>(to) = as<State>(from); },
        [](StreamState* state) { as<State>(state).step(); },
        [](StreamState* to, const StreamState* from, std::uint32_t extra) {
            auto& ring = as<State>(from).Words;
            std::ranges::rotate_copy(ring, ring + as<State>(from).Position % N, as<State>(to).Words);
            as<State>(to).Position = N;
            as<State>(to).land(extra);
        },
        [](StreamState* state, std::uint64_t* left, std::uint32_t* extra) {
            return std::int32_t(!as<State>(state).skip_in_window(*left, *extra));
        },
        count, N, polynomial.back(), sizeof(State), std::int32_t(polynomial.size()), polynomial.data());
}

}  // namespace zeb
