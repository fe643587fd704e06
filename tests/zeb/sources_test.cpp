// Abstract streams: numbers of the caller's own.
#include <cmath>
#include <cstdint>
#include <utility>

#include "zeb/stream.hpp"

namespace {

using testing::ElementsAre;

// A source that counts, as many numbers a call as `batch` says, and notes how it was asked.
struct Counter {
    std::int32_t batch = 10;
    int next = 0, calls = 0;
    std::int32_t least = 0, most = 0, index = 0;
    bool meddles = false;  // writes into what it was given
} counter;

template <class T>
std::int32_t refill(StreamState*, std::int32_t* n, void* buffer, std::int32_t* nmin, std::int32_t* nmax,
                    std::int32_t* idx) {
    ++counter.calls;
    counter.least = *nmin, counter.most = *nmax, counter.index = *idx;
    for (int i = 0; i < counter.batch && counter.batch <= *nmax; ++i)
        static_cast<T*>(buffer)[(*idx + i) % *n] = T(counter.next++);
    if (counter.meddles) *n = *nmin = *nmax = *idx = 0;
    return counter.batch;
}

struct Sources : testing::Test {
    std::uint32_t words[10];
    Stream stream;
    void SetUp() override {
        counter = {};
        ASSERT_EQ(__zebiNewAbstractStream(&stream.state, 10, words, refill<std::uint32_t>), ZEB_OK);
    }
};

TEST_F(Sources, RefillWhenTheyRunDry) {
    EXPECT_THAT(stream.words(4), ElementsAre(0, 1, 2, 3));
    EXPECT_THAT((std::vector{counter.least, counter.most, counter.index}), ElementsAre(4, 10, 0));
    EXPECT_THAT(stream.words(4), ElementsAre(4, 5, 6, 7));
    EXPECT_EQ(counter.calls, 1);
    EXPECT_THAT(stream.words(4), ElementsAre(8, 9, 10, 11));
    EXPECT_EQ(counter.calls, 2);

    counter.batch = 3;
    EXPECT_EQ(stream.words(8).back(), 19u);  // what was left
    EXPECT_THAT(stream.words(7), ElementsAre(20, 21, 22, 23, 24, 25, 26));
    EXPECT_EQ(counter.calls, 5);
    EXPECT_THAT(stream.words(2), ElementsAre(27, 28));
    EXPECT_EQ(stream.words(25).back(), 53u);
}

TEST_F(Sources, FailuresLeaveTheStreamWhereItWas) {
    stream.words(7);
    const auto before = stream.bytes();
    std::uint32_t r[20];
    for (auto [batch, status] : {std::pair{0, ZEB_EMPTY_REFILL}, {11, ZEB_BAD_REFILL}, {-1, ZEB_BAD_REFILL}}) {
        counter.batch = batch;
        EXPECT_EQ(__zebiBRngiAbstract(stream, 5, r), status);
        EXPECT_EQ(stream.bytes(), before);
    }
    for (int n : {0, -3}) EXPECT_EQ(__zebiBRngiAbstract(stream, n, nullptr), ZEB_OK);
    EXPECT_THAT(stream.words(3), ElementsAre(7, 8, 9));
    EXPECT_EQ(stream.properties().dBRng(stream, 1, nullptr, 0, 1), ZEB_OTHER_ELEMENTS);
    EXPECT_EQ(__zebLeapfrogStream(stream, 0, 2), ZEB_NO_LEAPFROG);
    EXPECT_EQ(__zebSkipAheadStream(stream, 2), ZEB_NO_SKIP_AHEAD);
}

TEST_F(Sources, MeddlingChangesNothing) {
    counter.meddles = true;
    EXPECT_EQ(stream.words(25).back(), 24u);
}

TEST_F(Sources, IntervalsAreMapped) {
    double buffer[7];
    Stream doubles, halves;
    ASSERT_EQ(__zebdNewAbstractStream(&doubles.state, 7, buffer, 0, 100, refill<double>), ZEB_OK);
    counter.batch = 7;
    const auto r = doubles.doubles(20, -1, 3);
    for (int i = 0; i < 20; ++i) EXPECT_EQ(r[i], std::fma(4 / 100.0, i, -1));

    float singles[7];
    ASSERT_EQ(__zebsNewAbstractStream(&halves.state, 7, singles, 10, 20, refill<float>), ZEB_OK);
    counter = {.batch = 7, .next = 10};
    EXPECT_THAT(halves.floats(4, 0, 5), ElementsAre(0, 0.5, 1, 1.5));
}

TEST_F(Sources, CreationChecks) {
    StreamState* none = nullptr;
    double buffer[1];
    const auto f = refill<double>;
    EXPECT_EQ(__zebdNewAbstractStream(&none, 0, buffer, 0, 1, f), ZEB_BAD_ARGUMENT);
    EXPECT_EQ(__zebdNewAbstractStream(&none, 1, nullptr, 0, 1, f), ZEB_BAD_ARGUMENT);
    EXPECT_EQ(__zebdNewAbstractStream(&none, 1, buffer, 1, 1, f), ZEB_BAD_ARGUMENT);
    EXPECT_EQ(__zebdNewAbstractStream(&none, 1, buffer, 0, 1, nullptr), ZEB_BAD_ARGUMENT);
    EXPECT_EQ(none, nullptr);
    Stream negative;
    ASSERT_EQ(__zebdNewAbstractStream(&negative.state, -1, buffer, 0, 1, f), ZEB_OK);
    counter.batch = 0;
    EXPECT_EQ(__zebdBRngdAbstract(negative, 1, buffer, 0, 1), ZEB_BAD_REFILL);
}

}  // namespace
