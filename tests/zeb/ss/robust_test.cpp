// Outliers are found, and neither drag the robust estimates away nor take ordinary observations with them.
#include <algorithm>
#include <random>

#include "zeb/ss/fixture.hpp"

namespace {

SS_ENTRY(OutliersDetection)
SS_ENTRY(RobustCovariance)
SS_ENTRY(MahDistance)

constexpr std::int64_t P = 3, N = 2000, OUTLIERS = 300;

// Normal observations with a known covariance, of which the first ones lie far away together.
std::vector<double> contaminated(std::int64_t outliers = OUTLIERS) {
    std::mt19937_64 random(7);
    std::normal_distribution<double> normal;
    std::vector<double> x;
    for (int i = 0; i < N; ++i) {
        const double a = normal(random), b = normal(random), c = normal(random), far = i < outliers ? 30 : 0;
        x.insert(x.end(), {10 + a + far, 20 + a + b + far, -5 + 3 * c - far});
    }
    return x;
}
// Covariances of the ordinary ones: 1, 1, 2, 0, 0, 9, row by row up to the diagonal.
const std::vector<double> COVARIANCE = {1, 1, 2, 0, 0, 9}, MEAN = {10, 20, -5};

template <class T> struct Robust : testing::Test {};
TYPED_TEST_SUITE(Robust, Precisions);

TYPED_TEST(Robust, OutliersAreFound) {
    for (std::int64_t storage : {ZEB_SS_BY_VARIABLE, ZEB_SS_BY_OBSERVATION}) {
        for (double start : {1, 2}) {
            const std::int64_t outliers = start == 1 ? 40 : OUTLIERS;  // more would drag the mean away
            Dataset<TypeParam> data(P, contaminated(outliers), storage);
            data.integers(ZEB_SS_FIELD_OUTLIER_PARAM_COUNT, {3});
            data.numbers(ZEB_SS_FIELD_OUTLIER_PARAMS, {start, 0.001, 0.005});
            auto& weights = data.numbers(ZEB_SS_FIELD_OUTLIER_WEIGHTS, std::vector<double>(N, 7));
            ASSERT_EQ(OutliersDetection<TypeParam>(data, 0, ZEB_SS_FIND_OUTLIERS, &THREADS), 0);
            int found = 0, wrong = 0;
            for (int i = 0; i < N; ++i) (i < outliers ? found : wrong) += weights[i] == 0;
            EXPECT_EQ(found, outliers);
            EXPECT_LE(wrong, 10);
        }
    }
}

// With a tail of 0 nothing is an outlier.
TYPED_TEST(Robust, NoTailNoOutliers) {
    Dataset<TypeParam> data(P, contaminated());
    data.integers(ZEB_SS_FIELD_OUTLIER_PARAM_COUNT, {3});
    data.numbers(ZEB_SS_FIELD_OUTLIER_PARAMS, {2, 0, 0.005});
    auto& weights = data.numbers(ZEB_SS_FIELD_OUTLIER_WEIGHTS, std::vector<double>(N, 7));
    ASSERT_EQ(OutliersDetection<TypeParam>(data, 0, ZEB_SS_FIND_OUTLIERS, nullptr), 0);
    EXPECT_EQ(std::ranges::count(weights, TypeParam(1)), N);
}

// Half of the observations set the scale of the covariance; outliers among the others widen it by a quarter here.
TYPED_TEST(Robust, EstimatesStay) {
    for (std::int64_t outliers : {0L, OUTLIERS}) {
        for (std::int64_t storage : {ZEB_SS_BY_VARIABLE, ZEB_SS_BY_OBSERVATION}) {
            Dataset<TypeParam> data(P, contaminated(outliers), storage);
            auto& mean = data.result(ZEB_SS_FIELD_ROBUST_MEAN, P);
            auto& covariance = data.result(ZEB_SS_FIELD_ROBUST_COV, 6);
            data.integers(ZEB_SS_FIELD_ROBUST_COV_STORAGE, {ZEB_SS_LOWER});
            ASSERT_EQ(RobustCovariance<TypeParam>(data, 0, ZEB_SS_ROBUST_COV, &THREADS), 0);
            for (int j = 0; j < P; ++j) EXPECT_NEAR(mean[j], MEAN[j], 0.15) << j;
            const double allowed = outliers ? 0.3 : 0.08;
            for (int k = 0; k < 6; ++k) EXPECT_NEAR(covariance[k], COVARIANCE[k], 0.2 + allowed * COVARIANCE[k]) << k;
        }
    }
}

// Without a start subset, when most observations are the same, there is no estimate.
TYPED_TEST(Robust, MostlyEqualObservations) {
    std::vector<double> x(40, 3);
    for (int i = 0; i < 8; ++i) x[i] = i;
    Dataset<TypeParam> data(2, x);
    data.numbers(ZEB_SS_FIELD_ROBUST_MEAN, {0, 0});
    data.numbers(ZEB_SS_FIELD_ROBUST_COV, std::vector<double>(4));
    data.integers(ZEB_SS_FIELD_ROBUST_COV_STORAGE, {ZEB_SS_FULL});
    EXPECT_EQ(RobustCovariance<TypeParam>(data, 0, ZEB_SS_ROBUST_COV, nullptr), ZEB_SS_NO_RESULT);
}

TYPED_TEST(Robust, WhatIsMissing) {
    Dataset<TypeParam> data(2, std::vector<double>(18));  // 9 observations
    EXPECT_EQ(OutliersDetection<TypeParam>(data, 0, 0, nullptr), ZEB_SS_BAD_N);
    EXPECT_EQ(RobustCovariance<TypeParam>(data, 0, 0, nullptr), ZEB_SS_BAD_ROBUST_MEAN);
    data.numbers(ZEB_SS_FIELD_ROBUST_MEAN, {0, 0});
    EXPECT_EQ(RobustCovariance<TypeParam>(data, 0, 0, nullptr), ZEB_SS_BAD_ROBUST_COV);
    data.numbers(ZEB_SS_FIELD_ROBUST_COV, std::vector<double>(4));
    EXPECT_EQ(RobustCovariance<TypeParam>(data, 0, 0, nullptr), ZEB_SS_NO_STORAGE);
    data.integers(ZEB_SS_FIELD_ROBUST_COV_STORAGE, {3});
    EXPECT_EQ(RobustCovariance<TypeParam>(data, 0, 0, nullptr), ZEB_SS_BAD_STORAGE);
    EXPECT_EQ(MahDistance<TypeParam>(data, 0, 0, nullptr), ZEB_SS_NO_DISTANCE_INPUT);
    Dataset<TypeParam> ten(2, std::vector<double>(20));
    EXPECT_EQ(OutliersDetection<TypeParam>(ten, 0, 0, nullptr), ZEB_SS_BAD_OUTLIER_WEIGHTS);
}

}  // namespace
