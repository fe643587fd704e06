// Methods with linear algebra say when memory runs out, wherever that is, and nothing else leaves the library: neither
// an exception nor a block. Eigen takes its memory from malloc, so that has to run out too.
#include <dlfcn.h>
#include <wex/zeb.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "memory.hpp"
#include "zeb/ss/fixture.hpp"

#ifdef __clang__
#if __has_feature(address_sanitizer)
#define __SANITIZE_ADDRESS__
#endif
#endif

#ifndef __SANITIZE_ADDRESS__
// Stands in for malloc so that a countdown, allocations_left, decides when requests start to get
// null. The one typed test builds a task for each method and hands until_memory_lasts a lambda
// that runs it, so that the method meets the shortage at one point after another until it
// succeeds. Each run goes through WATCHING, whose loops count escaping exceptions in `caught`.
// Failed runs must leave the outlier weights as they were, and in the end the count of blocks must
// be what it was before the first run.
extern "C" void* malloc(std::size_t bytes) {
    // RTLD_NEXT finds the definition after this one; calling malloc by name would come back here.
    static const auto system = reinterpret_cast<void* (*)(std::size_t)>(dlsym(RTLD_NEXT, "malloc"));
    // Refused requests count down too, so with 2 left, two succeed and all later ones fail until
    // the counter is set again.
    return allocations_left-- > 0 ? system(bytes) : nullptr;
}
#endif

namespace {

SS_ENTRY(OutliersDetection)
SS_ENTRY(RobustCovariance)
SS_ENTRY(PartialCovariance)
SS_ENTRY(CorParametrization)
SS_ENTRY(MissingValues)

// Threads that catch what they should never see.
std::atomic<int> caught = 0;
// Runs the bodies one after another on the calling thread but claims three threads: body 4 is told
// it is on thread 1. A caught exception doesn't stop the loop.
const ThreadServices WATCHING = [] {
    auto run = [](std::int64_t count, std::int64_t threads, void* context, ThreadBodyFn* body) {
        for (std::int64_t i = 0; i < count; ++i) {
            try {
                body(i, i % threads, threads, context);
            } catch (...) {
                ++caught;
            }
        }
    };
    return ThreadServices{run, run, nullptr, nullptr, [] { return std::int64_t(3); }};
}();

template <class T> struct StatisticsMemory : testing::Test {};
TYPED_TEST_SUITE(StatisticsMemory, Precisions);

TYPED_TEST(StatisticsMemory, RunsOutAnywhere) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "The address sanitizer has a malloc of its own, which doesn't run out.";
#endif
    using T = TypeParam;
    // Sizes for which products take more room than there is on a stack.
    const struct {
        Compute compute;
        std::uint64_t estimates, method;
        int p, n;
    } cases[] = {
        {OutliersDetection<T>, 0, ZEB_SS_FIND_OUTLIERS, 110, 600},
        {RobustCovariance<T>, 0, ZEB_SS_ROBUST_COV, 8, 1500},
        {PartialCovariance<T>, ZEB_SS_PARTIAL_COV, ZEB_SS_SUMS_FIRST, 110, 1},
        {CorParametrization<T>, 0, ZEB_SS_PARAMETRIZE_COR, 110, 1},
        {MissingValues<T>, 0, ZEB_SS_IMPUTE, 110, 220},
    };
    for (const auto& c : cases) {
        std::mt19937_64 random(5);
        std::normal_distribution<double> normal;
        std::vector<double> x(c.n * c.p), matrix(c.p * c.p);
        for (double& value : x) value = normal(random);
        // The only missing value, in the first observation; the last missing parameter and the
        // room for one imputed value agree with it.
        x[7] = -std::numeric_limits<double>::quiet_NaN();
        // Symmetric with a unit diagonal, but for p = 110 far from positive definite: the
        // eigenvalues reach down to about 1 - 2 * 0.3 * sqrt(110), or -5.
        for (int i = 0; i < c.p; ++i)
            for (int j = 0; j <= i; ++j) matrix[i * c.p + j] = matrix[j * c.p + i] = i == j ? 1 : 0.3 * normal(random);
        std::vector<std::int64_t> roles(c.p, 1);
        roles[0] = -1;

        Dataset<T> data(c.p, x);
        // The reference survives the later calls, since a deque keeps its elements in place when
        // it grows at the end. The 7 makes any overwritten weight show.
        const auto& weights = data.numbers(ZEB_SS_FIELD_OUTLIER_WEIGHTS, std::vector<double>(c.n, 7));
        data.result(ZEB_SS_FIELD_ROBUST_MEAN, c.p);
        data.numbers(ZEB_SS_FIELD_MISSING_PARAMS, {1, 1, 0, 1, 1});
        data.integers(ZEB_SS_FIELD_MISSING_PARAM_COUNT, {5});
        data.result(ZEB_SS_FIELD_IMPUTED, 1);
        data.integers(ZEB_SS_FIELD_IMPUTED_COUNT, {1});
        data.integers(ZEB_SS_FIELD_ROLES, roles);
        data.numbers(ZEB_SS_FIELD_COV, matrix);
        data.numbers(ZEB_SS_FIELD_COR, matrix);
        for (ZebSSField result : {ZEB_SS_FIELD_ROBUST_COV, ZEB_SS_FIELD_PARTIAL_COV, ZEB_SS_FIELD_DEFINITE_COR})
            data.result(result, c.p * c.p);
        for (ZebSSField storage :
             {ZEB_SS_FIELD_ROBUST_COV_STORAGE, ZEB_SS_FIELD_PARTIAL_COV_STORAGE, ZEB_SS_FIELD_DEFINITE_COR_STORAGE,
              ZEB_SS_FIELD_COV_STORAGE, ZEB_SS_FIELD_COR_STORAGE})
            data.integers(storage, {ZEB_SS_FULL});

        // Taken after the task has its data, so that only what the runs leave behind counts.
        const std::int64_t before = blocks;
        int failures = 0, changed = 0;
        const int status = until_memory_lasts(ZEB_SS_NO_MEMORY, [&] {
            const int status = c.compute(data, c.estimates, c.method, &WATCHING);
            // Random streams and numbers have statuses of their own.
            const bool failed =
                status == ZEB_SS_NO_MEMORY || status == ZEB_NO_MEMORY || status == ZEB_SS_POSTERIOR_DRAW_FAILED;
            // All three become one status below, the one that until_memory_lasts is given.
            failures += failed;
            changed += failed && std::ranges::count(weights, T(7)) != c.n;  // they may be those given, too
            return failed ? ZEB_SS_NO_MEMORY : status;
        });
        EXPECT_EQ(status, ZEB_SS_OK) << &c - cases;
        // Guards against a countdown that never reaches the method, with which the other checks
        // would pass without testing anything.
        EXPECT_GT(failures, 3) << &c - cases;
        EXPECT_EQ(changed, 0) << &c - cases;
        EXPECT_EQ(blocks, before);
        EXPECT_EQ(caught, 0);
    }
}

}  // namespace
