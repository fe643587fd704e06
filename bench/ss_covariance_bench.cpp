// Covariances of groups and robust ones, beside those of all observations.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <utility>

#include "statistics.hpp"

namespace {

void add_covariance(Sample& sample, ZebSSField mean, ZebSSField covariance, ZebSSField storage) {
    sample.numbers(mean, std::vector<double>(sample.p));
    sample.numbers(covariance, std::vector<double>(sample.p * sample.p));
    sample.integers(storage, {ZEB_SS_FULL});
}

template <int GROUPS> auto of_groups(Sample& sample) {
    std::mt19937 random;
    std::vector<std::int64_t> groups(sample.n);
    for (auto& group : groups) group = random() % GROUPS;
    sample.integers(ZEB_SS_FIELD_GROUPS, std::move(groups));
    add_covariance(sample, ZEB_SS_FIELD_POOLED_MEAN, ZEB_SS_FIELD_POOLED_COV, ZEB_SS_FIELD_POOLED_COV_STORAGE);
    return [&] { return _zebdSSPooledCovariance(sample.task, ZEB_SS_POOLED_COV, ZEB_SS_ONE_PASS, nullptr); };
}

// One value in ten is missing, and drawn 20 times.
auto with_missing_values(Sample& sample) {
    std::vector<double> incomplete = sample.x;
    std::int64_t missing = 0;
    std::mt19937 random;
    for (double& x : incomplete)
        if (random() % 10 == 0) x = -std::numeric_limits<double>::quiet_NaN(), ++missing;
    sample.integers(ZEB_SS_FIELD_MISSING_PARAM_COUNT, {5});
    sample.numbers(ZEB_SS_FIELD_MISSING_PARAMS, {0, 20, 0, 1, double(missing)});
    sample.integers(ZEB_SS_FIELD_IMPUTED_COUNT, {missing});
    sample.numbers(ZEB_SS_FIELD_IMPUTED, std::vector<double>(missing));
    return [&sample, incomplete] {
        std::ranges::copy(incomplete, sample.x.begin());
        return _zebdSSMissingValues(sample.task, 0, ZEB_SS_IMPUTE, nullptr);
    };
}

const std::vector<Shape> FEW = {{"20000 x 5 by variable", 20'000, 5, ZEB_SS_BY_VARIABLE},
                                {"20000 x 20 by observation", 20'000, 20, ZEB_SS_BY_OBSERVATION}};

const bool registered =
    measure("Covariance",
            [](Sample& sample) {
                add_covariance(sample, ZEB_SS_FIELD_MEAN, ZEB_SS_FIELD_COV, ZEB_SS_FIELD_COV_STORAGE);
                return [&] { return _zebdSSBasic(sample.task, ZEB_SS_COV, ZEB_SS_ONE_PASS, nullptr); };
            }) &&
    measure("PooledCovariance of 5 groups", of_groups<5>) &&
    measure("PooledCovariance of 100 groups", of_groups<100>) &&
    measure("PooledCovariance of 1000 groups", of_groups<1000>) &&
    measure(
        "RobustCovariance",
        [](Sample& sample) {
            add_covariance(sample, ZEB_SS_FIELD_ROBUST_MEAN, ZEB_SS_FIELD_ROBUST_COV, ZEB_SS_FIELD_ROBUST_COV_STORAGE);
            return [&] { return _zebdSSRobustCovariance(sample.task, 0, ZEB_SS_ROBUST_COV, nullptr); };
        },
        FEW) &&
    measure(
        "OutliersDetection",
        [](Sample& sample) {
            sample.numbers(ZEB_SS_FIELD_OUTLIER_WEIGHTS, std::vector<double>(sample.n));
            return [&] { return _zebdSSOutliersDetection(sample.task, 0, ZEB_SS_FIND_OUTLIERS, nullptr); };
        },
        FEW) &&
    measure("MissingValues", with_missing_values, FEW);

}  // namespace
