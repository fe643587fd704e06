// Distributions over known uniform numbers: every result is what a scalar model makes of the next ones.
#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <random>

#include "zeb/stream.hpp"

// The same uniform numbers again and again, the rare ones 0 and 1 among them.
template <class U> struct FixedStream : Stream {
    std::vector<U> numbers = {0, 1, U(0.5), U(0.25), U(0.75), U(0x1p-24)};

    explicit FixedStream(const std::vector<U>& further = {}) {
        numbers.insert(numbers.end(), further.begin(), further.end());
        std::mt19937 random(1);
        while (numbers.size() < 50021) numbers.push_back(U(random() >> 8) * U(0x1p-24));
        const auto refill = [](StreamState*, std::int32_t*, void*, std::int32_t*, std::int32_t* most, std::int32_t*) {
            return *most;  // what the buffer holds already
        };
        const auto n = std::int32_t(numbers.size());
        if constexpr (std::is_same_v<U, double>)
            __zebdNewAbstractStream(&state, n, numbers.data(), 0, 1, refill);
        else
            __zebsNewAbstractStream(&state, n, numbers.data(), 0, 1, refill);
    }
    FixedStream(const FixedStream&) = delete;
};

// draw(stream, n, r) writes results of type R from uniform numbers of type U; model(next) computes one of them in
// double precision, calling next() for each uniform number it takes. Whole results must be the same, others as near as
// `tolerance` tells. However a request is cut, the results have the same bits. `thresholds` are numbers to try as well.
template <class U, class R, class Draw, class Model>
void expect_sequence(const char* name, const Draw& draw, const Model& model, double tolerance = 0,
                     const std::vector<U>& thresholds = {}) {
    SCOPED_TRACE(name);
    constexpr int N = 40000;
    const FixedStream<U> stream(thresholds), pieces(thresholds);
    std::vector<R> r(N), cut(N);
    ASSERT_EQ(draw(stream.state, N, r.data()), ZEB_OK);
    std::size_t place = 0;
    const auto next = [&] { return double(stream.numbers[place++ % stream.numbers.size()]); };
    for (int i = 0; i < N; ++i) {
        const std::size_t first = place % stream.numbers.size();
        const double expected = model(next);
        ASSERT_NEAR(r[i], expected, tolerance * (1 + std::abs(expected))) << i << ": from " << stream.numbers[first];
    }
    for (int done = 0, n = 1; done < N; done += n, n = std::min(2 * n + 1, N - done))
        ASSERT_EQ(draw(pieces.state, n, cut.data() + done), ZEB_OK);
    EXPECT_EQ(r, cut);
    // Nothing is taken in advance.
    U after;
    if constexpr (std::is_same_v<U, double>)
        _zebdRngUniform(0, stream, 1, &after, 0, 1);
    else
        _zebsRngUniform(0, stream, 1, &after, 0, 1);
    EXPECT_EQ(after, next());
}

// The entry of either precision, by the type of its results: BOTH(Exponential)(method, stream, n, r, a, beta).
#define BOTH(NAME)                                                                     \
    [](std::int32_t method, StreamState* stream, int n, auto* r, auto... parameters) { \
        if constexpr (std::is_same_v<decltype(r), double*>)                            \
            return _zebdRng##NAME(method, stream, n, r, parameters...);                \
        else                                                                           \
            return _zebsRng##NAME(method, stream, n, r, float(parameters)...);         \
    }
