// The Sobol and Niederreiter sequences against their definition, in every way that a caller can describe them.
#include <algorithm>
#include <bit>
#include <cstdint>
#include <limits>
#include <span>
#include <utility>

#include "zeb/stream.hpp"

namespace {

using testing::ElementsAre;

constexpr BrngId SOBOL = ZEB_SOBOL, NIEDERREITER = ZEB_NIEDERR;
constexpr std::int32_t BY_COORDINATE = std::numeric_limits<std::int32_t>::max();

TEST(QuasiRandom, FirstPoints) {
    EXPECT_THAT(Stream(SOBOL, {3}).words(12),
                ElementsAre(0x80000000, 0x80000000, 0x80000000, 0xC0000000, 0x40000000, 0xC0000000, 0x40000000,
                            0xC0000000, 0x40000000, 0x60000000, 0x60000000, 0xA0000000));
    EXPECT_THAT(Stream(SOBOL, {3}).doubles(4), ElementsAre(0.5, 0.5, 0.5, 0.75));
    EXPECT_THAT(Stream(NIEDERREITER, {4}).words(4), ElementsAre(0x80000000, 0x80000000, 0xC0000000, 0xE0000000));
}

// The first 2^11 points, point 0 included, fall evenly into 2^k intervals of every coordinate: for the Niederreiter
// sequence when k is a multiple of the degree of the coordinate's polynomial.
TEST(QuasiRandom, CoordinatesFillTheirRange) {
    auto expect_even = [](const Words& words, int d, int i, int k) {
        std::vector<int> hits(1 << k);
        ++hits[0];
        for (int t = 0; t < 2047; ++t) ++hits[words[t * d + i] >> (32 - k)];
        ASSERT_THAT(hits, testing::Each(1 << (11 - k))) << d << " " << i;
    };
    const Words sobol = Stream(SOBOL, {40}).words(2047 * 40);
    for (int i = 0; i < 40; ++i) expect_even(sobol, 40, i, 11);

    const Words niederreiter = Stream(NIEDERREITER, {318}).words(2047 * 318);
    const int irreducible[] = {0, 2, 1, 2, 3, 6, 9, 18, 30, 56, 99, 92};  // polynomials of each degree
    for (int degree = 1, i = 0; degree <= 11; ++degree)
        for (int last = i + irreducible[degree]; i < last; ++i) expect_even(niederreiter, 318, i, 11 / degree * degree);
}

// Point t from direction numbers.
std::uint32_t coordinate(const std::uint32_t* v, std::uint32_t t) {
    std::uint32_t result = 0;
    for (std::uint32_t bits = t ^ t >> 1; bits; bits &= bits - 1) result ^= v[std::countr_zero(bits)];
    return result;
}

// The caller's direction numbers, in the state or in chunks.
TEST(QuasiRandom, GivenDirections) {
    for (auto [id, d] : {std::pair{SOBOL, 5u}, {SOBOL, 64u}, {NIEDERREITER, 5u}, {NIEDERREITER, 319u}}) {
        Words seeds = with_directions(d);
        Stream stream(id, seeds);
        const int count = 1500;
        const Words words = Stream(stream).words(count * int(d) + 3);
        const auto doubles = Stream(stream).doubles(count * int(d) + 3);
        const auto floats = Stream(stream).floats(count * int(d) + 3);
        for (std::uint32_t t = 1; t <= count; ++t)
            for (std::uint32_t i = 0; i < d; ++i) {
                const std::uint32_t at = (t - 1) * d + i, word = coordinate(&seeds[3 + 32 * i], t);
                ASSERT_EQ(words[at], word) << t << " " << i;
                ASSERT_EQ(doubles[at], (word >> 1) * 0x1p-31);
                ASSERT_EQ(floats[at], float(word >> 1) * 0x1p-31f);
            }
        __zebSkipAheadStream(stream, 100 * d + 2);
        EXPECT_EQ(stream.words(int(d) + 1), Words(&words[100 * d + 2], &words[101 * d + 3]));

        // With a word less, the built-in sequence takes over.
        seeds.pop_back();
        Stream other(id, seeds);
        EXPECT_EQ(other.words(30), Stream(id, {d <= 5 ? d : 1}).words(30));
    }
}

// A request long enough for the threads.
TEST(QuasiRandom, ThreadsLeaveNoTrace) {
    Stream whole(NIEDERREITER, {70}), pieces = whole;
    const int count = 130000;
    const Words words = whole.words(count * 70 + 5);
    for (int first = 0; first < count * 70; first += 1000 * 70) {
        const Words piece = pieces.words(1000 * 70);
        ASSERT_TRUE(std::ranges::equal(piece, std::span(words).subspan(first, 1000 * 70))) << first;
    }
    EXPECT_EQ(pieces.words(5), Words(words.end() - 5, words.end()));
    EXPECT_EQ(pieces.words(100), whole.words(100));
}

TEST(Sobol, GivenPolynomialsAndFirstNumbers) {
    const Words built_in = Stream(SOBOL, {4}).words(100);
    EXPECT_EQ(Stream(SOBOL, {4, 1, 1, 3, 7, 11}).words(100), built_in);
    EXPECT_EQ(Stream(SOBOL, {4, 1, 2, 3, 1, 0, 0, 1, 1, 0, 1, 3, 7}).words(100), built_in);
    EXPECT_EQ(Stream(SOBOL, {4, 1, 3, 3, 7, 11, 3, 1, 0, 0, 1, 1, 0, 1, 3, 7}).words(100), built_in);
    const Stream all(SOBOL, {3, 1, 11, 3, 7, 11, 3, 1, 0, 0, 1, 1, 0, 1, 3, 7});
    EXPECT_THAT(all.words(6),
                ElementsAre(built_in[1], built_in[2], built_in[3], built_in[5], built_in[6], built_in[7]));
}

TEST(Niederreiter, GivenPolynomials) {
    EXPECT_EQ(Stream(NIEDERREITER, {5, 1, 1, 2, 3, 7, 11, 13}).words(100), Stream(NIEDERREITER, {5}).words(100));
    EXPECT_EQ(Stream(NIEDERREITER, {3, 1, 1, 0x80000001, 0xFFFFFFFF, 0x10001}).words(3).size(), 3u);
}

// Descriptions that would be read past their end, or that describe nothing.
TEST(QuasiRandom, ImpossibleDescriptions) {
    struct Case {
        BrngId id;
        Words seeds;
    };
    for (const Case& c : {Case{SOBOL, {2, 1, 1, 0x200, 0}},          // more first numbers than built in
                          Case{SOBOL, {3, 1, 1, 3, 0}},              // no polynomial
                          Case{SOBOL, {4, 1, 2, 0}},                 // no first numbers at all
                          Case{SOBOL, {2, 1, 3, 0x80000000, 1, 1}},  // 31 first numbers, one there
                          Case{NIEDERREITER, {1, 1, 1, 1}}}) {
        Stream stream;
        EXPECT_EQ(__zebNewStreamEx(&stream.state, c.id, std::int32_t(c.seeds.size()), c.seeds.data()),
                  ZEB_BAD_ARGUMENT);
    }
    // Sizes that only fit when they wrap around.
    for (Words seeds : {Words{0x08000000, 1, 4}, {0xFFFFFFFF, 1, 1, 7}, {5, 1, 2, 0x80000000}, {0x40000000, 1, 3, 3}})
        for (BrngId id : {SOBOL, NIEDERREITER}) {
            const Words first = Stream(id, seeds).words(4);
            EXPECT_EQ(first, Stream(id, {seeds[0]}).words(4));
        }
}

// A stream in the middle of a point, or that hands out one coordinate, with or without chunks, begins anew. After a
// refusal it has nothing to hand out.
TEST(QuasiRandom, SeededAgain) {
    const Words in_chunks = with_directions(50), refused = {3, 1, 1, 3, 0};
    for (const Words& before : {in_chunks, Words{40}})
        for (bool one_coordinate : {false, true}) {
            Stream stream(SOBOL, before);
            const BrngProperties sobol = stream.properties();
            stream.words(70);
            if (one_coordinate) __zebLeapfrogStream(stream, 39, BY_COORDINATE);

            std::uint32_t word = 0;
            EXPECT_EQ(sobol.InitStream(0, stream, std::int32_t(refused.size()), refused.data()), ZEB_BAD_ARGUMENT);
            EXPECT_EQ(sobol.iBRng(stream, 1, &word), ZEB_BAD_ARGUMENT);
            EXPECT_EQ(__zebSkipAheadStream(stream, 5), ZEB_NO_SKIP_AHEAD);
            EXPECT_EQ(__zebLeapfrogStream(stream, 0, BY_COORDINATE), ZEB_NO_LEAPFROG);

            for (const Words& seeds : {in_chunks, Words{3}}) {
                EXPECT_EQ(sobol.InitStream(0, stream, std::int32_t(seeds.size()), seeds.data()), ZEB_OK);
                const Stream fresh(SOBOL, seeds);
                EXPECT_EQ(__zebGetStreamSize(stream), __zebGetStreamSize(fresh));
                EXPECT_EQ(Stream(stream).words(1000), fresh.words(1000));
            }
        }
}

TEST(QuasiRandom, OneCoordinate) {
    for (BrngId id : {SOBOL, NIEDERREITER}) {
        const Words all = Stream(id, {3}).words(3000);
        auto from = [&](int point, int coordinate, int count) {
            Words result;
            for (int i = 0; i < count; ++i) result.push_back(all[3 * (point - 1 + i) + coordinate]);
            return result;
        };
        Stream fresh(id, {3});
        EXPECT_EQ(__zebLeapfrogStream(fresh, 3, BY_COORDINATE), ZEB_NO_LEAPFROG);
        EXPECT_EQ(__zebLeapfrogStream(fresh, 2, BY_COORDINATE), ZEB_OK);
        EXPECT_EQ(fresh.words(900), from(1, 2, 900));
        EXPECT_EQ(__zebLeapfrogStream(fresh, 2, BY_COORDINATE), ZEB_OK);
        EXPECT_EQ(fresh.words(3), from(901, 2, 3));
        EXPECT_EQ(__zebLeapfrogStream(fresh, 0, BY_COORDINATE), ZEB_OK);
        EXPECT_EQ(fresh.words(3), from(905, 0, 3));

        // In the middle of a point: a coordinate that is handed out already goes on with the next one.
        for (auto [k, point] : {std::pair{0, 3}, {1, 3}, {2, 2}}) {
            Stream stream(id, {3});
            stream.words(5);
            EXPECT_EQ(__zebLeapfrogStream(stream, k, BY_COORDINATE), ZEB_OK);
            EXPECT_EQ(stream.words(300), from(point, k, 300)) << k;
        }
    }
}

TEST(QuasiRandom, EndsAtTheLastPoint) {
    Stream stream(SOBOL);
    const std::uint64_t last = 0xFFFFFFFF;
    EXPECT_EQ(__zebSkipAheadStream(stream, last - 1), ZEB_NO_SKIP_AHEAD);
    EXPECT_EQ(__zebSkipAheadStream(stream, last - 1001), ZEB_OK);
    std::vector<std::uint32_t> words(1001);
    const BrngProperties sobol = stream.properties();
    EXPECT_EQ(sobol.iBRng(stream, 1001, words.data()), ZEB_SEQUENCE_ENDS);
    EXPECT_EQ(sobol.iBRng(stream, -1, words.data()), ZEB_OK);
    EXPECT_EQ(sobol.iBRng(stream, 1000, words.data()), ZEB_OK);
    const std::uint32_t end = 0xFFFFFFFE;
    std::uint32_t reversed = 0;
    for (int bit = 0; bit < 32; ++bit) reversed |= ((end ^ end >> 1) >> bit & 1) << (31 - bit);
    EXPECT_EQ(words[999], reversed);
    EXPECT_EQ(sobol.iBRng(Stream(SOBOL), -2, words.data()), ZEB_SEQUENCE_ENDS);
}

// In the middle of the last point: coordinates that are handed out have no successor.
TEST(QuasiRandom, CoordinatesOfTheLastPoint) {
    Stream stream(SOBOL, {3});
    EXPECT_EQ(__zebSkipAheadStream(stream, 0xFFFFFFFDull * 3), ZEB_OK);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(__zebSkipAheadStream(stream, 2), ZEB_OK);
    EXPECT_EQ(__zebLeapfrogStream(stream, 0, BY_COORDINATE), ZEB_SEQUENCE_ENDS);
    EXPECT_EQ(__zebLeapfrogStream(stream, 1, BY_COORDINATE), ZEB_OK);
    EXPECT_EQ(__zebLeapfrogStream(stream, 2, BY_COORDINATE), ZEB_SEQUENCE_ENDS);
}

// Streams whose data are in chunks share the directions with their copies, and keep a point of their own.
TEST(QuasiRandom, CopiesShareDirections) {
    Stream stream(SOBOL, with_directions(50)), copy = stream;
    EXPECT_EQ(__zebSearchChunk(stream, 9), __zebSearchChunk(copy, 9));
    EXPECT_NE(__zebSearchChunk(stream, 13), __zebSearchChunk(copy, 13));
    const Words words = copy.words(120);
    EXPECT_EQ(stream.words(120), words);

    __zebDeleteChunksById(stream, 13);
    std::uint32_t word;
    EXPECT_EQ(stream.properties().iBRng(stream, 1, &word), ZEB_BAD_ARGUMENT);
}

}  // namespace
