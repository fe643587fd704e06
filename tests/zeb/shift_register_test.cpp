// The twisters and R250 against published numbers, the standard library's engines and their own recurrence, and what
// their saved streams hold.
#include <algorithm>
#include <cstdint>
#include <ext/random>
#include <numeric>
#include <random>
#include <utility>

#include "zeb/stream.hpp"

namespace {

using testing::ElementsAre;

TEST(Twisters, PublishedSequences) {
    EXPECT_THAT(Stream(ZEB_MT19937, {0x123, 0x234, 0x345, 0x456}).words(4),
                ElementsAre(1067595299, 955945823, 477289528, 4107218783));
    EXPECT_THAT(Stream(ZEB_SFMT19937, {0x1234, 0x5678, 0x9ABC, 0xDEF0}).words(3),
                ElementsAre(2920711183, 3885745737, 3501893680));
    EXPECT_THAT(Stream(ZEB_MT2203, {1}).words(3), ElementsAre(3730970406, 407315164, 3598643605));
    for (BrngId id : {ZEB_MT19937, ZEB_MT2203, ZEB_SFMT19937})
        EXPECT_EQ(Stream(id).words(700), Stream(id, {1}).words(700));
}

// Keys of every length are read to their end, and no further.
TEST(Twisters, LongKeys) {
    std::mt19937 random(3);
    for (int length : {68, 69, 70, 623, 624, 625, 2000}) {
        Words key(length);
        for (auto& word : key) word = random();
        Words other = key;
        ++other.back();
        for (BrngId id : {ZEB_MT19937, ZEB_MT2203, ZEB_SFMT19937})
            EXPECT_NE(Stream(id, key).words(5), Stream(id, other).words(5));
    }
}

// A seed sequence of given words.
struct Start {
    using result_type = std::uint32_t;
    Words words;
    void generate(std::uint32_t* first, std::uint32_t*) const { std::ranges::copy(words, first); }
};

template <class Engine> void expect_words_of(Engine engine, const Stream& stream) {
    for (std::uint32_t word : stream.words(5000)) ASSERT_EQ(word, engine());
}

template <std::uint32_t A, std::uint32_t B, std::uint32_t C>
using Member = std::mersenne_twister_engine<std::uint32_t, 32, 69, 34, 5, A, 12, ~0u, 7, B, 15, C, 18, 1812433253>;

TEST(Twisters, StandardEngines) {
    // These engines start from the state itself.
    auto expect = []<class Engine>(BrngId id, Engine engine) {
        const Stream stream(id, {42, 7});
        const auto state = reinterpret_cast<const std::uint32_t*>(stream.state + 1);
        Start start{Words(state, state + Engine::state_size)};
        engine.seed(start);
        expect_words_of(engine, stream);
    };
    expect(ZEB_MT19937, std::mt19937());
    expect(ZEB_MT2203, Member<0xAF81055F, 0xDD7EEF80, 0xEFD78000>());
    expect(ZEB_MT2203 + 6023, Member<0xE8761D4B, 0x72967680, 0xEFEB0000>());

    // This one from a key as long as the state.
    std::mt19937 random(4);
    Start key{Words(624)};
    for (auto& word : key.words) word = random();
    __gnu_cxx::sfmt19937 engine;
    engine.seed(key);
    expect_words_of(engine, Stream(ZEB_SFMT19937, key.words));
}

TEST(R250, FollowsItsRecurrence) {
    Words seeds(250);
    std::iota(seeds.begin(), seeds.end(), 5);  // enough of them are taken as they are
    const Words words = Stream(ZEB_R250, seeds).words(5000);
    for (int i = 0; i < 5000; ++i) {
        auto back = [&](int distance) { return i < distance ? seeds[250 + i - distance] : words[i - distance]; };
        ASSERT_EQ(words[i], back(250) ^ back(147)) << i;
    }
    EXPECT_EQ(Stream(ZEB_R250).words(3), Stream(ZEB_R250, {1, 7}).words(3));
}

// ---- The state that requests leave: saved streams depend on it ----

// A twister's state is a window of N words and a position. After a request for more than N words it ends with the last
// one; a shorter request renews the whole window when it needs to.
TEST(SavedState, OfTwisters) {
    struct Generator {
        BrngId id;
        int N, block;  // SFMT19937 moves by blocks of four words, and keeps the rest of a block in a tail
    };
    for (auto [id, N, block] : {Generator{ZEB_MT19937, 624, 1}, {ZEB_MT2203, 69, 1}, {ZEB_SFMT19937, 624, 4}}) {
        struct Case {
            std::vector<int> requests;
            int first, position;  // which word of the sequence begins the window; words handed out
        };
        for (const Case& c : {Case{{1}, 0, 1}, Case{{N}, 0, N}, Case{{5, N - 5}, 0, N}, Case{{1, N}, N, 1},
                              Case{{N + 1}, 1, N}, Case{{3, N + 2000}, 2003, N}}) {
            Stream stream(id, {5});
            const Words all = Stream(stream).words(5000);
            int drawn = 0;
            for (int n : c.requests) stream.words(n), drawn += n;

            auto whole_blocks = [block = block](int n) { return (n + block - 1) / block * block; };
            const auto state = reinterpret_cast<std::uint32_t*>(stream.state + 1);
            EXPECT_EQ(state[N], std::uint32_t(whole_blocks(c.position))) << std::hex << id;
            if (block > 1) {
                EXPECT_EQ(state[N + 5] - state[N + 4], std::uint32_t(whole_blocks(drawn) - drawn));
                state[N + 4] = state[N + 5] = 0;
            }
            // The window as the generator hands it out.
            state[N] = 0;
            const auto first = all.begin() + whole_blocks(c.first);
            EXPECT_EQ(stream.words(N), Words(first, first + N)) << std::hex << id;
        }
    }
}

// A ring of 250 words, which a request for so many lays out anew.
TEST(SavedState, OfR250) {
    Stream stream(ZEB_R250);
    const auto state = reinterpret_cast<std::uint32_t*>(stream.state + 1);
    auto indices = [&] { return std::pair(state[250], state[251]); };
    EXPECT_EQ(indices(), std::pair(0u, 103u));
    stream.words(249);
    EXPECT_EQ(indices(), std::pair(249u, 102u));
    const Words words = stream.words(250);
    EXPECT_EQ(indices(), std::pair(0u, 103u));
    EXPECT_EQ(Words(state, state + 250), words);
}

}  // namespace
