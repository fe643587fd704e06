// A stream that deletes itself, and draws from it.
#pragma once
#include <gmock/gmock.h>
#include <wex/zeb.h>

#include <cstdint>
#include <cstring>
#include <vector>

using Words = std::vector<std::uint32_t>;

// Seeds of a quasi-random stream with d coordinates whose direction numbers are the caller's, any numbers here.
inline Words with_directions(std::uint32_t d) {
    Words seeds = {d, 1, 4};
    for (std::uint32_t i = 1; i <= 32 * d; ++i) seeds.push_back(i * 2654435761u);
    return seeds;
}

struct Stream {
    StreamState* state = nullptr;

    Stream() = default;
    explicit Stream(BrngId id, const Words& seeds = {}) {
        EXPECT_EQ(__zebNewStreamEx(&state, id, std::int32_t(seeds.size()), seeds.data()), ZEB_OK);
    }
    Stream(const Stream& other) { EXPECT_EQ(__zebCopyStream(&state, other.state), ZEB_OK); }
    ~Stream() {
        if (state) __zebDeleteStream(&state);
    }
    operator StreamState*() const { return state; }

    BrngProperties properties() const {
        BrngProperties result;
        EXPECT_EQ(__zebGetBrngProperties(state->Brng, &result), ZEB_OK);
        return result;
    }
    // What follows the header.
    std::vector<unsigned char> bytes() const {
        auto first = reinterpret_cast<unsigned char*>(state);
        return {first + sizeof(StreamState), first + properties().StateSize};
    }
    // n output words, each of one to four 32-bit words.
    Words words(int n) const {
        Words result(std::size_t(n) * properties().OutWordBytes / 4);
        EXPECT_EQ(properties().iBRng(state, n, result.data()), ZEB_OK);
        return result;
    }
    std::vector<double> doubles(int n, double a = 0, double b = 1) const {
        std::vector<double> result(n);
        EXPECT_EQ(properties().dBRng(state, n, result.data(), a, b), ZEB_OK);
        return result;
    }
    std::vector<float> floats(int n, float a = 0, float b = 1) const {
        std::vector<float> result(n);
        EXPECT_EQ(properties().sBRng(state, n, result.data(), a, b), ZEB_OK);
        return result;
    }
};
