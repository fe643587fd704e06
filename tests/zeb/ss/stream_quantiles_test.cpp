// Streaming quantiles: ranks against exact ones, calls that go on from earlier ones, and calls that fail.
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <random>

#include "fixture.hpp"
#include "memory.hpp"
#include "zeb/ss/task.hpp"

namespace {

SS_ENTRY(StreamQuantiles)

using Doubles = std::vector<double>;
// The smallest order stands first and the largest last, because KeepTheirAccuracy reads the
// minimum and maximum from the front and back of the results.
const Doubles ORDERS = {0, 0.001, 0.1, 0.25, 0.5, 0.77, 0.999, 1};

template <class T> class StreamingQuantiles : public testing::Test {};
TYPED_TEST_SUITE(StreamingQuantiles, Precisions);

// A task that gets its data block by block.
template <class T> struct Stream : Dataset<T> {
    const std::size_t p;
    // Refers to the vector that the output field was set up with, so tests read a call's results
    // here straight after take().
    std::vector<T>& result;

    Stream(std::size_t p, double accuracy, const Doubles& orders = ORDERS)
        : Dataset<T>(p, Doubles(p)),
          p(p),
          result(this->numbers(ZEB_SS_FIELD_STREAM_QUANTILES, Doubles(p * orders.size(), -9))) {
        this->integers(ZEB_SS_FIELD_STREAM_PARAM_COUNT, {1});
        this->numbers(ZEB_SS_FIELD_STREAM_PARAMS, {accuracy});
        this->integers(ZEB_SS_FIELD_STREAM_ORDER_COUNT, {std::int64_t(orders.size())});
        this->numbers(ZEB_SS_FIELD_STREAM_ORDERS, orders);
    }
    // Values by observation.
    int take(const Doubles& values, std::uint64_t method = ZEB_SS_STREAM_QUANTILES) {
        // The number of observations follows from the data: 6 values with p = 3 make 2
        // observations. An empty list gives 0, which asks for quantiles without adding anything.
        this->integers(ZEB_SS_FIELD_N, {std::int64_t(values.size() / p)});
        // With no values the field for X stays as it was, which is harmless as N is then 0.
        if (!values.empty()) this->numbers(ZEB_SS_FIELD_X, values);
        return StreamQuantiles<T>(*this, 0, method, &THREADS);
    }
};

// Permutations of the numbers from 1 to n, so that each value is its rank.
std::vector<Doubles> permutations(std::size_t n) {
    // The fifth order is left ascending as iota fills it; the other four are rearranged below.
    std::vector<Doubles> orders(5, Doubles(n));
    for (Doubles& order : orders) std::iota(order.begin(), order.end(), 1);
    std::ranges::shuffle(orders[0], std::mt19937(1));
    std::ranges::reverse(orders[1]);
    for (std::size_t i = 0; i < n; ++i) {
        // For n = 5 this gives 1, 5, 2, 4, 3.
        orders[2][i] = double(i % 2 ? n - i / 2 : i / 2 + 1);                          // from both ends
        // For n = 5 this gives 3, 4, 2, 5, 1; for n = 4 it gives 2, 3, 1, 4.
        orders[3][i] = double(i % 2 ? (n + 1) / 2 + i / 2 + 1 : (n + 1) / 2 - i / 2);  // from the middle
    }
    return orders;
}

TYPED_TEST(StreamingQuantiles, KeepTheirAccuracy) {
    using T = TypeParam;
    for (const double accuracy : {1e-9, 0.001, 0.01, 0.1, 0.3, 0.43, 0.45, 0.5, 0.76, 0.8, 0.9, 1.0}) {
        for (const std::size_t n : {1, 2, 3, 5, 10, 100, 1000, 4321, 100'000}) {
            for (const Doubles& values : permutations(n)) {
                Stream<T> stream(1, accuracy);
                ASSERT_EQ(stream.take(values), ZEB_SS_OK);
                for (std::size_t k = 0; k < ORDERS.size(); ++k) {
                    // As each value is its own rank, the result can be compared with the wanted
                    // rank directly. For n = 1000 and accuracy 0.01 it may be off by 12; the 2
                    // extra ranks matter for small n and tiny accuracies.
                    ASSERT_NEAR(stream.result[k], ORDERS[k] * double(n), accuracy * double(n) + 2)
                        << accuracy << ' ' << n;
                }
                // The extremes have to be exact however coarse the accuracy is.
                EXPECT_EQ(stream.result.front(), 1);
                EXPECT_EQ(stream.result.back(), n);
            }
        }
    }
}

// Of few observations none is lost.
TYPED_TEST(StreamingQuantiles, AreExactAtFirst) {
    Stream<TypeParam> stream(1, 0.01, {0, 0.5, 0.9, 1});
    ASSERT_EQ(stream.take({5, 3, 1, 4, 2}), ZEB_SS_OK);
    // The rank is order times n rounded down, but at least 1: 0.5 * 5 = 2.5 gives 2, and 0.9 * 5 =
    // 4.5 gives 4.
    EXPECT_THAT(stream.result, testing::ElementsAre(1, 2, 4, 5));
    ASSERT_EQ(stream.take({6, 10, 8, 7, 9}), ZEB_SS_OK);
    // The second block joins the first, so the ranks now run over ten values.
    EXPECT_THAT(stream.result, testing::ElementsAre(1, 5, 9, 10));
}

// However the data are divided, in either storage, and for some of the variables.
TYPED_TEST(StreamingQuantiles, DontDependOnBlocks) {
    using T = TypeParam;
    const std::size_t n = 20'000, p = 3;
    Doubles values(n * p);
    std::mt19937 random(5);
    // Only 10'000 different values for 20'000 observations, so there are many duplicates.
    for (double& value : values) value = random() % 10'000;

    Stream<T> whole(p, 0.02);
    ASSERT_EQ(whole.take(values), ZEB_SS_OK);
    for (const auto storage : {ZEB_SS_BY_VARIABLE, ZEB_SS_BY_OBSERVATION}) {
        Stream<T> parts(p, 0.02);
        parts.integers(ZEB_SS_FIELD_SELECTION, {0, 1, 1});
        parts.integers(ZEB_SS_FIELD_X_STORAGE, {storage});
        std::size_t first = 0;
        // Blocks of 1, 2, 4, 7, 11, 17 and so on; the last is cut to what remains.
        for (std::size_t size = 1; first < n; size = size * 3 / 2 + 1) {
            const std::size_t count = std::min(size, n - first);
            Doubles block(count * p);
            for (std::size_t i = 0; i < count; ++i)
                for (std::size_t j = 0; j < p; ++j)
                    block[storage == ZEB_SS_BY_VARIABLE ? j * count + i : i * p + j] = values[(first + i) * p + j];
            ASSERT_EQ(parts.take(block, ZEB_SS_STREAM_FEED), ZEB_SS_OK);
            first += count;
        }
        // Feeding takes data in without writing quantiles.
        EXPECT_THAT(parts.result, testing::Each(-9)) << "not wanted yet";
        ASSERT_EQ(parts.take({}), ZEB_SS_OK);
        const std::size_t m = ORDERS.size();
        // Results are packed by selected variable. With 8 orders, variables 1 and 2 fill places 0
        // to 15 here but 8 to 23 in the whole run, and place 16 stays untouched. The match is
        // exact, not just within the accuracy.
        EXPECT_TRUE(std::equal(whole.result.begin() + m, whole.result.end(), parts.result.begin()));
        EXPECT_EQ(parts.result[2 * m], -9);
    }
}

TYPED_TEST(StreamingQuantiles, KeepVariablesAndSelection) {
    Stream<TypeParam> stream(3, 0.1);
    stream.integers(ZEB_SS_FIELD_SELECTION, {1, 0, 1});
    // Even a call without observations fixes the variables that are kept, here 0 and 2, though it
    // has no quantiles to write.
    EXPECT_EQ(stream.take({}), ZEB_SS_OK);
    EXPECT_THAT(stream.result, testing::Each(-9));
    stream.integers(ZEB_SS_FIELD_SELECTION, {1, 1, 0});
    // Variable 1 wasn't selected at the start, so it can't be added later.
    EXPECT_EQ(stream.take({1, 2, 3}), ZEB_SS_BAD_SELECTION);
    stream.integers(ZEB_SS_FIELD_SELECTION, {0, 0, 1});
    // Leaving out a kept variable is accepted, and variable 0 still gets its value and its place
    // in the results.
    EXPECT_EQ(stream.take({1, 2, 3}), ZEB_SS_OK);
    EXPECT_EQ(stream.result[0], 1);
    EXPECT_EQ(stream.result[ORDERS.size()], 3);
    stream.integers(ZEB_SS_FIELD_P, {4});
    EXPECT_EQ(stream.take({1, 2, 3}), ZEB_SS_BAD_P);

    Stream<TypeParam> empty(2, 0.1);
    empty.integers(ZEB_SS_FIELD_SELECTION, {0, 0});
    // Selecting nothing passes on the first call but is refused on the next.
    EXPECT_EQ(empty.take({1, 2}), ZEB_SS_OK);
    EXPECT_EQ(empty.take({1, 2}), ZEB_SS_BAD_SELECTION);
}

TYPED_TEST(StreamingQuantiles, StatusesInOrder) {
    // Many rows break two things at once, and the status shows which is checked first. For
    // instance, method 1 with accuracy 0 reports the method, and an order of 1.5 is reported
    // before missing parameters but after a wrong parameter count.
    const struct {
        std::vector<ZebSSField> missing;
        int status;
        std::uint64_t method = ZEB_SS_STREAM_FEED;
        double accuracy = 0.5, order = 0.5;
        std::int64_t param_count = 1, n = 1;
    } cases[] = {
        {{}, ZEB_SS_OK},
        {{ZEB_SS_FIELD_X, ZEB_SS_FIELD_X_STORAGE}, ZEB_SS_OK, ZEB_SS_STREAM_FEED, 0.5, 0.5, 1, 0},
        {{ZEB_SS_FIELD_X, ZEB_SS_FIELD_X_STORAGE}, ZEB_SS_BAD_X},
        {{}, ZEB_SS_BAD_N, ZEB_SS_STREAM_FEED, 0.5, 0.5, 1, -1},
        {{ZEB_SS_FIELD_STREAM_QUANTILES, ZEB_SS_FIELD_STREAM_ORDERS}, ZEB_SS_BAD_STREAM_QUANTILES},
        {{ZEB_SS_FIELD_STREAM_ORDERS, ZEB_SS_FIELD_STREAM_ORDER_COUNT}, ZEB_SS_BAD_STREAM_ORDERS},
        {{ZEB_SS_FIELD_STREAM_ORDER_COUNT}, ZEB_SS_BAD_STREAM_ORDER_COUNT},
        {{ZEB_SS_FIELD_STREAM_PARAM_COUNT}, ZEB_SS_NO_STREAM_PARAM_COUNT},
        {{}, ZEB_SS_BAD_STREAM_PARAM_COUNT, ZEB_SS_STREAM_FEED, 0.5, 1.5, 2},
        {{ZEB_SS_FIELD_STREAM_PARAMS}, ZEB_SS_BAD_STREAM_ORDER_COUNT, ZEB_SS_STREAM_FEED, 0.5, 1.5},
        {{ZEB_SS_FIELD_STREAM_PARAMS}, ZEB_SS_BAD_STREAM_PARAMS, 1},
        {{}, ZEB_SS_BAD_METHOD, 1, 0},
        {{}, ZEB_SS_BAD_STREAM_ACCURACY, ZEB_SS_STREAM_FEED, 0},
        {{}, ZEB_SS_BAD_STREAM_ACCURACY, ZEB_SS_STREAM_FEED, 1.001},
        {{}, ZEB_SS_BAD_STREAM_ACCURACY, ZEB_SS_STREAM_FEED, std::numeric_limits<double>::quiet_NaN()},
    };
    for (const auto& c : cases) {
        // A new stream for each row, so that nothing kept by an accepted call affects the next.
        Stream<TypeParam> stream(1, c.accuracy, {c.order});
        stream.integers(ZEB_SS_FIELD_STREAM_PARAM_COUNT, {c.param_count});
        // Set directly, as take() would replace it with a count worked out from its values and
        // could never pass -1.
        stream.integers(ZEB_SS_FIELD_N, {c.n});
        // Comes after the other fields are set, so that no later setting fills the pointer in
        // again.
        for (ZebSSField field : c.missing) stream.record().fields[field] = nullptr;
        EXPECT_EQ(StreamQuantiles<TypeParam>(stream, 0, c.method, nullptr), c.status) << &c - cases;
    }
    EXPECT_EQ(StreamQuantiles<TypeParam>(nullptr, 0, ZEB_SS_STREAM_FEED, nullptr), ZEB_SS_NO_TASK);
    // Freeing nothing has to be harmless; the test only needs to get past this call.
    __zebSQuantilesFreeBuffers(nullptr);
}

// A call without memory takes nothing in, and can be repeated.
TYPED_TEST(StreamingQuantiles, LoseNothingWithoutMemory) {
    const std::int64_t before = blocks;
    {
        // Both streams get the same values, but only one goes through failed calls. Equal results
        // then show that a failed attempt neither kept part of a block nor counted it twice.
        Stream<TypeParam> stream(2, 0.1), undisturbed(2, 0.1);
        std::mt19937 random(5);
        for (const std::size_t n : {10, 100, 3000}) {
            Doubles values(2 * n);
            for (double& value : values) value = random() % 10'000;
            ASSERT_EQ(until_memory_lasts(ZEB_SS_NO_MEMORY, [&] { return stream.take(values); }), ZEB_SS_OK);
            ASSERT_EQ(undisturbed.take(values), ZEB_SS_OK);
            EXPECT_EQ(stream.result, undisturbed.result);
        }
    }
    // Compared only after the inner scope has destroyed both streams, so anything they still held
    // would show up here.
    EXPECT_EQ(blocks, before);
}

}  // namespace
