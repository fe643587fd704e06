// What other methods take from the sums: listed observations, means and covariances.
// The library keeps these functions to itself.
#include "zeb/ss/sums.cpp"
#undef INSTANTIATE
#include "zeb/ss/products.cpp"

#include <numeric>
#include <random>
#include <utility>

#include "fixture.hpp"

namespace {

template <class T> class SumsOf : public testing::Test {};
TYPED_TEST_SUITE(SumsOf, Precisions);

TYPED_TEST(SumsOf, ListedObservationsCountLikeACopyOfThem) {
    using T = TypeParam;
    constexpr std::int64_t N = 6000;
    std::mt19937_64 random;
    std::normal_distribution<double> normal(7, 2);
    for (std::int64_t all_p : {1, 3, 20, 70}) {
        std::vector<T> x(N * all_p), weights(N);
        for (T& value : x) value = T(normal(random));
        for (T& weight : weights) weight = T(random() % 3);
        std::vector<std::int64_t> variables(all_p);
        std::iota(variables.begin(), variables.end(), 0);
        if (all_p > 1) variables.erase(variables.begin() + all_p / 2);
        const auto p = std::int64_t(variables.size());
        for (std::int64_t storage : {ZEB_SS_BY_VARIABLE, ZEB_SS_BY_OBSERVATION}) {
            for (const auto& [w, end] : {std::pair<const T*, std::int64_t>(nullptr, N),
                                         {weights.data(), N},
                                         {nullptr, 70},
                                         {weights.data(), 70}}) {  // many, and few
                const ss::Observations<T> all(x.data(), N, all_p, storage, w);
                std::vector<std::int64_t> numbers;
                std::vector<T> copied, copied_weights;
                for (std::int64_t i = end - 1; i >= 0; i -= 1 + i % 3) {
                    numbers.push_back(i);
                    copied_weights.push_back(weights[i]);
                    for (std::int64_t j : variables) copied.push_back(all.at(i, j));
                }
                const auto count = std::int64_t(numbers.size());
                ss::Observations<T> listed = all;
                listed.listed = numbers.data(), listed.n = count;
                listed.selected = variables.data(), listed.p = p;
                const ss::Observations<T> copy(copied.data(), count, p, ZEB_SS_BY_OBSERVATION,
                                               w ? copied_weights.data() : nullptr);

                std::vector<T> mean(p), expected_mean(p), cov(p * p), expected_cov(p * p), mean_alone(p);
                ss::TotalWeight weight, expected_weight;
                ASSERT_EQ(ss::mean_and_covariance(listed, nullptr, mean.data(), cov.data(), &weight), ZEB_SS_OK);
                ASSERT_EQ(ss::mean_and_covariance(copy, &THREADS, expected_mean.data(), expected_cov.data(),
                                                  &expected_weight),
                          ZEB_SS_OK);
                ASSERT_EQ(ss::means(listed, nullptr, mean_alone.data()), ZEB_SS_OK);
                EXPECT_EQ(mean_alone, mean);
                EXPECT_EQ(weight.sum, expected_weight.sum);
                EXPECT_EQ(weight.squares, expected_weight.squares);
                const double error = 20 * std::numeric_limits<T>::epsilon();
                for (std::int64_t j = 0; j < p; ++j) EXPECT_NEAR(mean[j], expected_mean[j], error);
                for (std::int64_t i = 0; i < p * p; ++i) EXPECT_NEAR(cov[i], expected_cov[i], 4 * error);
            }
        }
    }
}

}  // namespace
