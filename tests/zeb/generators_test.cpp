// What holds for every generator: how a caller cuts its requests leaves no trace, skipping equals drawing and
// discarding, and all outputs tell the same sequence.
#include <cmath>
#include <cstdint>
#include <random>
#include <string>
#include <utility>

#include "zeb/stream.hpp"

namespace {

struct Generator {
    const char* name;
    BrngId id;
    Words seeds;
    // The numbers between a and b that an output word (four of them for WH) stands for.
    double (*to_double)(const std::uint32_t* word, double a, double b);
    float (*to_float)(const std::uint32_t* word, float a, float b);
    bool leapfrog, skip;
};
std::ostream& operator<<(std::ostream& out, const Generator& generator) { return out << generator.name; }

double long_word(const std::uint32_t* word) { return double(word[0] | std::uint64_t(word[1]) << 32); }

// Most 32-bit words are taken as they are; some generators read them as signed, around the middle.
double unsigned_double(const std::uint32_t* w, double a, double b) { return std::fma(*w, (b - a) * 0x1p-32, a); }
float unsigned_float(const std::uint32_t* w, float a, float b) { return std::fma(float(*w), (b - a) * 0x1p-32f, a); }
double signed_double(const std::uint32_t* w, double a, double b) {
    return std::fma(std::int32_t(*w), (b - a) * 0x1p-32, (a + b) * 0.5);
}
float signed_float(const std::uint32_t* w, float a, float b) {
    return std::fma(float(std::int32_t(*w)), (b - a) * 0x1p-32f, (a + b) * 0.5f);
}

// Quasi-random numbers keep the upper 31 bits.
double upper_double(const std::uint32_t* w, double a, double b) { return std::fma(*w >> 1, (b - a) * 0x1p-31, a); }
float upper_float(const std::uint32_t* w, float a, float b) {
    return std::fma(float(*w >> 1), float((double(b) - a) * 0x1p-31), a);
}

const Generator GENERATORS[] = {
    {"MCG31M1",
     ZEB_MCG31M1,
     {12345},
     [](auto w, double a, double b) { return *w * ((b - a) * (1 / 2147483647.0)) + a; },
     [](auto w, float a, float b) { return float(*w * ((double(b) - a) * (1 / 2147483647.0)) + a); },
     true,
     true},
    {"MCG59",
     ZEB_MCG59,
     {12345, 678},
     [](auto w, double a, double b) { return std::fma(long_word(w), (b - a) * 0x1p-59, a); },
     [](auto w, float a, float b) { return float(std::fma(long_word(w), double(b - a) * 0x1p-59, a)); },
     true,
     true},
    {"R250",
     ZEB_R250,
     {3},
     [](auto w, double a, double b) { return *w * ((b - a) * 0x1p-32) + a; },
     [](auto w, float a, float b) { return float(*w * ((double(b) - a) * 0x1p-32) + a); },
     false,
     false},
    {"MRG32K3A",
     ZEB_MRG32K3A,
     {1, 2, 3, 4, 5, 6},
     [](auto w, double a, double b) { return std::fma(*w, (b - a) * (1 / 4294967087.0), a); },
     [](auto w, float a, float b) { return std::fma(float(*w), float((double(b) - a) * (1 / 4294967087.0)), a); },
     false,
     true},
    {"WH", ZEB_WH + 5, {1, 2, 3, 4}, nullptr, nullptr, true, true},
    {"Sobol1", ZEB_SOBOL, {}, upper_double, upper_float, false, true},
    {"Sobol10", ZEB_SOBOL, {10}, upper_double, upper_float, false, true},
    {"Sobol33", ZEB_SOBOL, {33}, upper_double, upper_float, false, true},
    {"Niederreiter3", ZEB_NIEDERR, {3}, upper_double, upper_float, false, true},
    {"Niederreiter300", ZEB_NIEDERR, {300}, upper_double, upper_float, false, true},
    {"MT19937", ZEB_MT19937, {4, 5}, unsigned_double, unsigned_float, false, true},
    {"MT2203", ZEB_MT2203 + 77, {4, 5}, unsigned_double, unsigned_float, false, false},
    {"SFMT19937",
     ZEB_SFMT19937,
     {4, 5},
     signed_double,
     [](auto w, float a, float b) {
         return std::fma(float(std::int32_t(*w)), float((double(b) - a) * 0x1p-32), float((double(a) + b) * 0.5));
     },
     false,
     true},
    {"ARS5", ZEB_ARS5, {1, 2, 3, 4, 0xFFFFFFF0, 0xFFFFFFFF}, signed_double, signed_float, false, true},
    {"PHILOX4X32X10",
     ZEB_PHILOX4X32X10,
     {1, 2, 0xFFFFFFF0, 0xFFFFFFFF, 5, 6},
     signed_double,
     signed_float,
     false,
     true},
};

bool is_quasi_random(const StreamState* stream) { return stream->Brng == ZEB_SOBOL || stream->Brng == ZEB_NIEDERR; }

struct Generators : testing::TestWithParam<Generator> {
    Stream stream{GetParam().id, GetParam().seeds};
    int size = stream.properties().OutWordBytes / 4;  // of an output word

    Words words_from(const Words& words, int first, int count, int step = 1) const {
        Words result;
        for (int i = 0; i < count; ++i) {
            auto word = words.begin() + (first + i * step) * size;
            result.insert(result.end(), word, word + size);
        }
        return result;
    }
};

TEST_P(Generators, CutsLeaveNoTrace) {
    std::mt19937 random(1);
    const Words all = Stream(stream).words(60000);
    for (int done = 0; done + 2600 < 60000;) {
        // Many small requests, some about the size of a state, a few longer ones.
        const int most[] = {1, 5, 40, 700, 2600};
        const int n = int(random() % (most[random() % 5] + 1));
        switch (random() % 3) {
            case 0:
                ASSERT_EQ(stream.words(n), words_from(all, done, n)) << done;
                break;
            case 1:
                stream.doubles(n);
                break;
            case 2:
                stream.floats(n);
                break;
        }
        done += n;
    }
}

TEST_P(Generators, NumbersFollowFromWords) {
    if (!GetParam().to_double) return;  // WH: below
    for (auto [a, b] : {std::pair{0.0, 1.0}, {-3.7, 1000.1}, {5.0, 5.0}, {2.5, -1.0}}) {
        for (int n : {3, 2500}) {
            const Words words = Stream(stream).words(n);
            const auto doubles = Stream(stream).doubles(n, a, b);
            const auto floats = Stream(stream).floats(n, float(a), float(b));
            for (int i = 0; i < n; ++i) {
                ASSERT_EQ(doubles[i], GetParam().to_double(&words[i * size], a, b)) << i;
                ASSERT_EQ(floats[i], GetParam().to_float(&words[i * size], float(a), float(b))) << i;
            }
        }
    }
}

TEST_P(Generators, NothingWantedChangesNothing) {
    stream.words(5);
    const auto before = stream.bytes();
    for (int n : {0, -1}) {
        const BrngProperties operations = stream.properties();
        EXPECT_EQ(operations.iBRng(stream, n, nullptr), ZEB_OK);
        EXPECT_EQ(operations.dBRng(stream, n, nullptr, 0, 1), ZEB_OK);
        EXPECT_EQ(operations.sBRng(stream, n, nullptr, 0, 1), ZEB_OK);
    }
    for (int method : {-1, 3}) EXPECT_EQ(stream.properties().InitStream(method, stream, 1, nullptr), ZEB_BAD_METHOD);
    EXPECT_EQ(stream.bytes(), before);
}

TEST_P(Generators, SkippingEqualsDiscarding) {
    if (!GetParam().skip) {
        const auto before = stream.bytes();
        EXPECT_EQ(__zebSkipAheadStream(stream, 1), ZEB_NO_SKIP_AHEAD);
        EXPECT_EQ(stream.bytes(), before);
        return;
    }
    for (int start : {0, 2, 700}) {
        for (int skip : {0, 1, 2, 3, 4, 622, 623, 624, 1300, 19936, 19937, 20011, 50000}) {
            Stream skipped(stream), drawn(stream);
            skipped.words(start);
            EXPECT_EQ(__zebSkipAheadStream(skipped, skip), ZEB_OK);
            drawn.words(start + skip);
            EXPECT_EQ(skipped.words(700), drawn.words(700)) << start << " + " << skip;
        }
    }
}

// Skips too long to be drawn add up, and a period of 2^64 or more does not end at 2^63.
TEST_P(Generators, LongSkipsAddUp) {
    if (!GetParam().skip) return;
    Stream once(stream), twice(stream);
    const std::uint64_t long_skip = 0xF234567890ABCDEF, part = 0x8000000000000001;
    if (is_quasi_random(stream)) {
        const auto before = stream.bytes();
        EXPECT_EQ(__zebSkipAheadStream(stream, long_skip), ZEB_NO_SKIP_AHEAD);
        EXPECT_EQ(stream.bytes(), before);
        return;
    }
    EXPECT_EQ(__zebSkipAheadStream(once, long_skip), ZEB_OK);
    EXPECT_EQ(__zebSkipAheadStream(twice, part), ZEB_OK);
    EXPECT_EQ(__zebSkipAheadStream(twice, long_skip - part), ZEB_OK);
    const Words words = once.words(50);
    EXPECT_EQ(words, twice.words(50));
    EXPECT_NE(words, stream.words(50));
}

TEST_P(Generators, LeapfrogTakesTurns) {
    const Words all = Stream(stream).words(3000);
    for (std::uint32_t k : {0, 2, 4}) {
        Stream turn(stream);
        const std::int32_t status = __zebLeapfrogStream(turn, k, 5);
        if (!GetParam().leapfrog) {
            EXPECT_EQ(status, ZEB_NO_LEAPFROG);
            EXPECT_EQ(turn.bytes(), stream.bytes());
            continue;
        }
        EXPECT_EQ(status, ZEB_OK);
        EXPECT_EQ(turn.words(100), words_from(all, int(k), 100, 5));
        EXPECT_EQ(__zebSkipAheadStream(turn, 7), ZEB_OK);
        EXPECT_EQ(turn.words(300), words_from(all, int(k) + 107 * 5, 300, 5));
    }
}

INSTANTIATE_TEST_SUITE_P(All, Generators, testing::ValuesIn(GENERATORS),
                         [](auto& info) { return std::string(info.param.name); });

// ---- Known sequences ----

TEST(Congruential, StandardEngines) {
    std::linear_congruential_engine<std::uint64_t, 1132489760, 0, 2147483647> mcg31(1);
    Stream stream(ZEB_MCG31M1, {1});
    EXPECT_EQ(stream.words(1)[0], 1u);
    for (std::uint32_t word : stream.words(1000)) ASSERT_EQ(word, mcg31());

    std::linear_congruential_engine<std::uint64_t, 302875106592253, 0, std::uint64_t(1) << 59> mcg59(5);
    Stream wide(ZEB_MCG59, {5});
    wide.words(1);
    const Words words = wide.words(1000);
    for (int i = 0; i < 1000; ++i) ASSERT_EQ(words[2 * i] | std::uint64_t(words[2 * i + 1]) << 32, mcg59());
}

TEST(Congruential, SeedsThatWouldStickBecomeOne) {
    for (Words seeds : {Words{}, {0}, {0x7FFFFFFF}, {0xFFFFFFFE}})
        EXPECT_EQ(Stream(ZEB_MCG31M1, seeds).words(1)[0], 1u);
    for (Words seeds : {Words{}, {0}, {0, 0x08000000}}) EXPECT_EQ(Stream(ZEB_MCG59, seeds).words(1)[0], 1u);
    Stream stream(ZEB_MCG31M1, {7});
    __zebLeapfrogStream(stream, 0, 0);  // of no streams at all: the value stays
    EXPECT_THAT(stream.words(100), testing::Each(7u));
}

TEST(CounterBased, PublishedBlocks) {
    using testing::ElementsAre;
    EXPECT_THAT(Stream(ZEB_PHILOX4X32X10).words(4), ElementsAre(0x6627E8D5, 0xE169C58D, 0xBC57AC4C, 0x9B00DBD8));
    const Stream ones(ZEB_PHILOX4X32X10, Words(6, 0xFFFFFFFF));
    EXPECT_THAT(ones.words(4), ElementsAre(0x408F276D, 0x41C83B0E, 0xA20BC7C6, 0x6D5451FD));
    EXPECT_EQ(ones.words(4), Stream(ZEB_PHILOX4X32X10, {0xFFFFFFFF, 0xFFFFFFFF}).words(4));  // the counter begins again
    EXPECT_THAT(Stream(ZEB_ARS5).words(4), ElementsAre(0x7ECCE06F, 0x7CDC3BCA, 0x15513C87, 0x29D24C9B));
}

// One block ready at the end of a call, or only its rest: part of the format of saved streams.
TEST(CounterBased, StateAfterWholeBlocks) {
    Stream philox(ZEB_PHILOX4X32X10), ars(ZEB_ARS5);
    philox.words(4), ars.words(4);
    auto word = [](const Stream& stream, int i) { return reinterpret_cast<const std::uint32_t*>(stream.state)[i]; };
    EXPECT_EQ(word(philox, 6), 1u);
    EXPECT_EQ(word(philox, 10), 0u);
    EXPECT_EQ(word(ars, 8), 2u);
    EXPECT_EQ(word(ars, 12), 4u);
}

TEST(Mrg32k3a, PublishedSequence) {
    EXPECT_THAT(Stream(ZEB_MRG32K3A, Words(6, 12345)).words(3),
                testing::ElementsAre(545508589, 1368065410, 1327943761));
    EXPECT_EQ(Stream(ZEB_MRG32K3A, Words(6, 0)).words(9),
              Stream(ZEB_MRG32K3A, {4294967087, 0, 0, 4294944443, 0, 0}).words(9));
    EXPECT_EQ(Stream(ZEB_MRG32K3A, {1, 1}).words(9), Stream(ZEB_MRG32K3A).words(9));
}

TEST(WichmannHill, FractionsOfFourComponents) {
    EXPECT_THAT(Stream(ZEB_WH).words(3),
                testing::ElementsAre(1, 1, 1, 1, 125, 117, 127, 126, 15625, 13689, 16129, 15876));
    EXPECT_EQ(Stream(4 + 272, {5}).words(5), Stream(ZEB_WH + 272, {5}).words(5));
    const double moduli[] = {16770647, 16770643, 16770623, 16770617};
    Stream stream(ZEB_WH, {7, 8, 9, 10});
    for (int n : {15, 16, 1000}) {
        const Words words = Stream(stream).words(n);
        const auto doubles = Stream(stream).doubles(n, -1, 3);
        const auto floats = Stream(stream).floats(n, -1, 3);
        for (int i = 0; i < n; ++i) {
            auto word = [&](int c) { return double(words[4 * i + c]); };
            auto part = [&](int c) { return word(c) * (1 / moduli[c]); };
            // Long requests add up in another order.
            const double sum =
                n < 16 ? (part(0) + part(2)) + (part(1) + part(3))
                       : std::fma(word(1), 1 / moduli[1], part(0)) + std::fma(word(3), 1 / moduli[3], part(2));
            ASSERT_EQ(doubles[i], std::fma(sum - std::floor(sum), 4, -1)) << i;
            ASSERT_EQ(floats[i], float(doubles[i])) << i;
        }
    }
}

TEST(Hardware, DrawsDifferentNumbersWithinTheInterval) {
    if (!__zebCPUisRDRAND()) GTEST_SKIP();
    Stream stream(ZEB_HARDWARE, {0, 100});
    const auto doubles = stream.doubles(101, 2, 3);
    EXPECT_THAT(doubles, testing::Each(testing::AllOf(testing::Ge(2), testing::Le(3))));
    EXPECT_THAT(stream.floats(101, 2, 3), testing::Each(testing::AllOf(testing::Ge(2), testing::Le(3))));
    EXPECT_NE(stream.doubles(101, 2, 3), doubles);
    EXPECT_NE(stream.words(3), stream.words(3));
    EXPECT_EQ(__zebLeapfrogStream(stream, 0, 2), ZEB_NO_LEAPFROG);
    EXPECT_EQ(__zebSkipAheadStream(stream, 2), ZEB_NO_SKIP_AHEAD);
}

}  // namespace
