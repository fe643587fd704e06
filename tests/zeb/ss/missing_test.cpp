// Missing values are drawn as the other values, and what is known before, suggest.
#include <cmath>
#include <limits>
#include <random>

#include "zeb/ss/fixture.hpp"
#include "zeb/ss/task.hpp"

namespace {

SS_ENTRY(MissingValues)

const double MISSING = -std::numeric_limits<double>::quiet_NaN();

template <class T> struct Missing : testing::Test {};
TYPED_TEST_SUITE(Missing, Precisions);

// Observations of y = 1 + x + noise and z = -2 x, all `offset` away from 0. y is missing where x is large, so that the
// mean of the others is wrong; z is missing now and then, and so are all three.
struct Data {
    std::vector<double> all, x;
    std::int64_t missing = 0;

    explicit Data(int n, double noise = 0.5, double offset = 0) {
        std::mt19937_64 random(3);
        std::normal_distribution<double> normal;
        for (int i = 0; i < n; ++i) {
            const double a = normal(random), b = 1 + a + noise * normal(random), c = -2 * a + noise * normal(random);
            all.insert(all.end(), {a + offset, b + offset, c + offset});
            x.insert(x.end(), {i % 50 ? all[3 * i] : MISSING, a > 0.5 || i % 50 == 0 ? MISSING : all[3 * i + 1],
                               i % 5 ? all[3 * i + 2] : MISSING});
        }
        missing = std::ranges::count_if(x, [](double value) { return std::isnan(value); });
    }
};

// A task that imputes the data several times, and its results.
template <class T> struct Imputation {
    std::int64_t p;
    Dataset<T> data;
    std::vector<T>&imputed, &estimates;

    Imputation(std::int64_t p, const std::vector<double>& x, std::int64_t missing, int times = 4, int steps = 40,
               std::int64_t storage = ZEB_SS_BY_OBSERVATION)
        : p(p),
          data(p, x, storage),
          imputed(data.result(ZEB_SS_FIELD_IMPUTED, times * missing)),
          estimates(data.result(ZEB_SS_FIELD_MISSING_ESTIMATES, times * steps * p * (p + 3) / 2)) {
        data.integers(ZEB_SS_FIELD_MISSING_PARAM_COUNT, {5});
        data.numbers(ZEB_SS_FIELD_MISSING_PARAMS, {0, double(steps), 0, double(times), double(missing)});
        data.integers(ZEB_SS_FIELD_IMPUTED_COUNT, {std::int64_t(imputed.size())});
        data.integers(ZEB_SS_FIELD_MISSING_ESTIMATE_COUNT, {std::int64_t(estimates.size())});
    }
    int run() { return MissingValues<T>(data, 0, ZEB_SS_IMPUTE, nullptr); }
    const T* x() const { return data.record().template array<T>(ss::X); }
    // The average of one number of all estimates.
    double average(int k) const {
        const std::size_t size = p * (p + 3) / 2;
        double sum = 0;
        for (std::size_t i = k; i < estimates.size(); i += size) sum += estimates[i];
        return sum * size / estimates.size();
    }
};

TYPED_TEST(Missing, EstimatesFollowTheLaw) {
    for (double offset : {0, 1000}) {
        const Data data(10000, 0.5, offset);
        Imputation<TypeParam> imputation(3, data.x, data.missing);
        ASSERT_EQ(imputation.run(), ZEB_SS_OK);
        const double expected[] = {offset, 1 + offset, offset, 1, 1, -2, 1.25, -2, 4.25};
        for (int k = 0; k < 9; ++k) EXPECT_NEAR(imputation.average(k), expected[k], k < 3 ? 0.06 : 0.15) << k;
        // So do the imputed values, with their spread about what the others tell.
        double squares = 0, count = 0;
        for (std::size_t i = 0; i < data.x.size(); i += 3) {
            if (i % 150 == 0) continue;
            const double rest = imputation.x()[i + 1] - offset - 1 - (data.all[i] - offset);
            if (std::isnan(data.x[i + 1])) squares += rest * rest, ++count;
        }
        EXPECT_NEAR(squares / count, 0.25, 0.03);
    }
}

// The last draws take the places of the missing values; nothing else changes.
TYPED_TEST(Missing, ValuesInTheirPlaces) {
    const Data data(200);
    for (std::int64_t storage : {ZEB_SS_BY_OBSERVATION, ZEB_SS_BY_VARIABLE}) {
        Imputation<TypeParam> imputation(3, data.x, data.missing, 2, 3, storage);
        ASSERT_EQ(imputation.run(), ZEB_SS_OK);
        auto drawn = imputation.imputed.end() - data.missing;
        for (int i = 0; i < 200; ++i)
            for (int j = 0; j < 3; ++j) {
                const TypeParam x = imputation.x()[storage == ZEB_SS_BY_VARIABLE ? j * 200 + i : i * 3 + j];
                ASSERT_EQ(x, std::isnan(data.x[i * 3 + j]) ? *drawn++ : TypeParam(data.x[i * 3 + j])) << i << " " << j;
            }
        EXPECT_EQ(imputation.run(), ZEB_SS_BAD_MISSING_COUNT);  // none is missing any more
        Imputation<TypeParam> again(3, data.x, data.missing, 2, 3, storage);
        again.run();
        EXPECT_EQ(imputation.imputed, again.imputed);
    }
}

// Values that the others nearly determine come out as they were, up to the noise.
TYPED_TEST(Missing, NearlyDetermined) {
    for (double noise : {1e-3, 1e-5, 1e-6}) {
        const Data data(1000, noise);
        Imputation<TypeParam> imputation(3, data.x, data.missing, 1, 50);
        ASSERT_EQ(imputation.run(), ZEB_SS_OK) << noise;
        for (std::size_t i = 0; i < data.x.size(); ++i)
            if (i % 150 > 2) {
                ASSERT_NEAR(imputation.x()[i], data.all[i], 10 * noise) << i;
            }
    }
}

// More variables than a mask has bits, all with missing values.
TYPED_TEST(Missing, ManyVariables) {
    constexpr int P = 70, N = 1000;
    std::mt19937_64 random(3);
    std::normal_distribution<double> normal;
    std::vector<double> x;
    for (int i = 0; i < N; ++i) {
        const double common = normal(random);
        for (int j = 0; j < P; ++j) x.push_back(random() % 10 ? j + common + normal(random) : MISSING);
    }
    Imputation<TypeParam> imputation(P, x, std::ranges::count_if(x, [](double v) { return std::isnan(v); }), 1, 10);
    ASSERT_EQ(imputation.run(), ZEB_SS_OK);
    for (int j = 0; j < P; ++j) EXPECT_NEAR(imputation.average(j), j, 0.2);
    EXPECT_NEAR(imputation.average(P), 2, 0.3);
    EXPECT_NEAR(imputation.average(P + P - 1), 1, 0.3);
}

// A prior that counts as much as 10^6 observations decides.
TYPED_TEST(Missing, Prior) {
    for (int missing_from_prior : {0, 1}) {
        Imputation<TypeParam> imputation(1, {1, 2, 3, MISSING}, 1, 1, 2000);
        imputation.data.integers(ZEB_SS_FIELD_MISSING_PRIOR_COUNT, {4 - missing_from_prior});
        imputation.data.numbers(ZEB_SS_FIELD_MISSING_PRIOR, {50, 1e6, 1e6, 9e6});
        ASSERT_EQ(imputation.run(), ZEB_SS_OK);
        EXPECT_NEAR(imputation.average(0), missing_from_prior ? 2 : 50, 0.5);
        if (!missing_from_prior) {
            EXPECT_NEAR(imputation.average(1), 9, 0.1);
        }
    }
}

// An observation without any value tells nothing: the estimates follow what the ten others make known, exactly.
TYPED_TEST(Missing, FewObservations) {
    constexpr int N = 10, TIMES = 100'000;
    std::vector<double> x = {3, 1, 0, 2, 5, 4, 1, 1, 4, 6, 2, 0, 7, 5, 3, 3, 6, 8, 4, 2};
    const double means[] = {3.5, 3.2};
    double covariance[3] = {};
    const auto add = [&](double* sums, const auto* values, double share) {
        const double a = values[0] - means[0], b = values[1] - means[1];
        sums[0] += share * a * a, sums[1] += share * a * b, sums[2] += share * b * b;
    };
    for (int i = 0; i < N; ++i) add(covariance, &x[2 * i], 1.0 / (N - 1));
    x.insert(x.end(), {MISSING, MISSING});
    Imputation<TypeParam> imputation(2, x, 2, TIMES, 1);
    ASSERT_EQ(imputation.run(), ZEB_SS_OK);

    double of_means[3] = {}, of_values[3] = {};
    for (int i = 0; i < TIMES; ++i) {
        add(of_means, &imputation.estimates[5 * i], 1.0 / TIMES);
        add(of_values, &imputation.imputed[2 * i], 1.0 / TIMES);
    }
    for (int k = 0; k < 3; ++k) {
        EXPECT_NEAR(imputation.average(2 + k) / covariance[k], 1, 0.03) << k;
        EXPECT_NEAR(of_means[k] / covariance[k], 1.0 / N, 0.05 / N) << k;
        EXPECT_NEAR(of_values[k] / covariance[k], 1 + 1.0 / N, 0.05) << k;
    }
}

// As many observations as variables, or fewer, cannot tell their covariance, whatever is drawn in the place of missing
// values. Neither can observations without any value.
TYPED_TEST(Missing, TooFewObservations) {
    for (int p : {2, 5, 10}) {
        for (int seed = 0; seed < 20; ++seed) {
            std::mt19937_64 random(seed);
            std::normal_distribution<double> normal;
            std::vector<double> x(p * p);
            for (double& value : x) value = normal(random);
            x[random() % x.size()] = MISSING;
            ASSERT_EQ(Imputation<TypeParam>(p, x, 1, 1, 5).run(), ZEB_SS_POSTERIOR_FACTORS_FAILED) << p << " " << seed;
            x.resize(p * (p + 3), MISSING);
            ASSERT_EQ(Imputation<TypeParam>(p, x, 1 + 3 * p, 1, 5).run(), ZEB_SS_POSTERIOR_FACTORS_FAILED);
        }
    }
}

// Wherever the first estimate starts, also from what is no covariance matrix, it comes to the same.
TYPED_TEST(Missing, Starts) {
    const Data data(500);
    Imputation<TypeParam> expected(3, data.x, data.missing, 1, 1);
    ASSERT_EQ(expected.run(), ZEB_SS_OK);
    for (const std::vector<double>& start : {std::vector<double>{0, 1, 0, 1, 0, 0, 1, 0, 1},
                                             {0, 1, 0, 0, 0, 0, 0, 0, 0},
                                             {0, 1, 0, 1, 0, 0, 0, 0, 1},
                                             {0, 1, 0, 1, 5, 0, 1, 0, 1},
                                             {0, 1, 0, -1, 0, 0, 1, 0, 1}}) {
        Imputation<TypeParam> imputation(3, data.x, data.missing, 1, 1);
        imputation.data.integers(ZEB_SS_FIELD_MISSING_START_COUNT, {9});
        imputation.data.numbers(ZEB_SS_FIELD_MISSING_START, start);
        ASSERT_EQ(imputation.run(), ZEB_SS_OK) << testing::PrintToString(start);
        EXPECT_THAT(imputation.estimates, testing::Pointwise(testing::FloatNear(0.02), expected.estimates));
    }
}

// With a prior, a constant does no harm to the other variables.
TYPED_TEST(Missing, Constant) {
    std::vector<double> x;
    const Data data(500);
    for (std::size_t i = 0; i < data.x.size(); i += 3) x.insert(x.end(), {0.1, data.all[i], data.x[i + 1]});
    const std::int64_t missing = std::ranges::count_if(x, [](double value) { return std::isnan(value); });
    Imputation<TypeParam> without(3, x, missing), with(3, x, missing);
    EXPECT_EQ(without.run(), ZEB_SS_POSTERIOR_FACTORS_FAILED);
    with.data.integers(ZEB_SS_FIELD_MISSING_PRIOR_COUNT, {11});
    with.data.numbers(ZEB_SS_FIELD_MISSING_PRIOR, {0, 0, 0, 0, 3, 1, 0, 0, 1, 0, 1});
    ASSERT_EQ(with.run(), ZEB_SS_OK);
    EXPECT_NEAR(with.average(0), 0.1, 0.01);
    EXPECT_NEAR(with.average(2), 1, 0.15);
}

// Only a prior can tell the law of a variable without any value, its mean and its variance.
TYPED_TEST(Missing, VariableWithoutValues) {
    constexpr int N = 100;
    const Data data(N);
    std::vector<double> x;
    for (int i = 0; i < N; ++i) x.insert(x.end(), {data.all[3 * i], MISSING});
    Imputation<TypeParam> without(2, x, N), without_mean(2, x, N), with(2, x, N, 1, 2000);
    EXPECT_EQ(without.run(), ZEB_SS_POSTERIOR_FACTORS_FAILED);
    EXPECT_TRUE(std::isnan(without.x()[1]));  // the data stay
    const auto know = [](auto& imputation, double count) {
        imputation.data.integers(ZEB_SS_FIELD_MISSING_PRIOR_COUNT, {7});
        imputation.data.numbers(ZEB_SS_FIELD_MISSING_PRIOR, {0, 50, count, 1000, 1000, 0, 9000});
    };
    know(without_mean, 0);
    EXPECT_EQ(without_mean.run(), ZEB_SS_POSTERIOR_FACTORS_FAILED);
    know(with, 1000);
    ASSERT_EQ(with.run(), ZEB_SS_OK);
    EXPECT_NEAR(with.average(1), 50, 0.5);
    EXPECT_NEAR(with.average(4), 9, 1);
}

TYPED_TEST(Missing, Failures) {
    // One variable is twice the other, and both are missing together.
    Imputation<TypeParam> dependent(2, {1, 2, 3, 6, 5, 10, -1, -2, MISSING, MISSING}, 2, 1, 1);
    dependent.data.integers(ZEB_SS_FIELD_MISSING_START_COUNT, {5});
    dependent.data.numbers(ZEB_SS_FIELD_MISSING_START, {2, 4, 1, 2, 4});
    EXPECT_EQ(dependent.run(), ZEB_SS_IMPUTATION_FACTORS_FAILED);
    EXPECT_TRUE(std::isnan(dependent.x()[8]));  // the data stay
    // Two observations cannot tell the covariance of three variables.
    EXPECT_EQ(Imputation<TypeParam>(3, {1, 2, 3, 6, 5, MISSING}, 1, 1, 50).run(), ZEB_SS_POSTERIOR_FACTORS_FAILED);
    // The missing value is that of a constant.
    Imputation<TypeParam> constant(1, {1, 1, 1, MISSING}, 1, 1, 1);
    constant.data.integers(ZEB_SS_FIELD_MISSING_START_COUNT, {2});
    constant.data.numbers(ZEB_SS_FIELD_MISSING_START, {1, 0});
    EXPECT_EQ(constant.run(), ZEB_SS_IMPUTATION_FACTORS_FAILED);
    // More estimates than any integer can count.
    Imputation<TypeParam> endless(3, {1, 2, 3, 6, 5, MISSING}, 1);
    endless.data.record().fields[ZEB_SS_FIELD_IMPUTED] = nullptr;
    endless.data.record().fields[ZEB_SS_FIELD_IMPUTED_COUNT] = nullptr;
    endless.data.numbers(ZEB_SS_FIELD_MISSING_PARAMS, {0, 9e18, 0, 9e18, 1});
    EXPECT_EQ(endless.run(), ZEB_SS_BAD_ESTIMATES_SIZE);
}

// Nothing is right at first. Each step mends what was reported.
TYPED_TEST(Missing, Checks) {
    Dataset<TypeParam> data(1, {1, 2, 3, MISSING});
    auto& fields = data.record().fields;
    const auto expect = [&](int status, std::uint64_t method = ZEB_SS_IMPUTE) {
        EXPECT_EQ(MissingValues<TypeParam>(data, 0, method, nullptr), status);
    };
    const auto parameters = [&](double times, double missing) {
        data.numbers(ZEB_SS_FIELD_MISSING_PARAMS, {0, 3.9, 0, times, missing});
    };
    data.integers(ZEB_SS_FIELD_X_STORAGE, {0x30000});
    expect(ZEB_SS_BAD_STORAGE, 0);
    data.integers(ZEB_SS_FIELD_X_STORAGE, {ZEB_SS_BY_VARIABLE});
    expect(ZEB_SS_BAD_MISSING_PARAMS, 0);
    parameters(0, 2);
    expect(ZEB_SS_BAD_MISSING_PARAM_COUNT, 0);
    data.integers(ZEB_SS_FIELD_MISSING_PARAM_COUNT, {4});
    expect(ZEB_SS_WRONG_MISSING_PARAM_COUNT, 0);
    data.integers(ZEB_SS_FIELD_MISSING_PARAM_COUNT, {5});
    data.result(ZEB_SS_FIELD_IMPUTED, 2);
    expect(ZEB_SS_BAD_IMPUTED_COUNT, 0);
    fields[ZEB_SS_FIELD_IMPUTED] = nullptr;
    data.integers(ZEB_SS_FIELD_IMPUTED_COUNT, {2});
    expect(ZEB_SS_BAD_IMPUTED, 0);
    fields[ZEB_SS_FIELD_IMPUTED_COUNT] = nullptr;
    expect(ZEB_SS_NO_MISSING_OUTPUT, 0);
    data.result(ZEB_SS_FIELD_MISSING_ESTIMATES, 12);
    data.integers(ZEB_SS_FIELD_MISSING_ESTIMATE_COUNT, {11});
    expect(ZEB_SS_BAD_METHOD, 0);
    expect(ZEB_SS_BAD_MISSING_COUNT);
    parameters(0, 1);
    expect(ZEB_SS_BAD_IMPUTATION_COUNT);
    parameters(2, 1);
    data.result(ZEB_SS_FIELD_IMPUTED, 2);
    data.integers(ZEB_SS_FIELD_IMPUTED_COUNT, {1});
    expect(ZEB_SS_BAD_IMPUTED_SIZE);
    fields[ZEB_SS_FIELD_IMPUTED] = fields[ZEB_SS_FIELD_IMPUTED_COUNT] = nullptr;  // estimates are enough
    expect(ZEB_SS_BAD_ESTIMATES_SIZE);
    data.integers(ZEB_SS_FIELD_MISSING_ESTIMATE_COUNT, {12});
    expect(ZEB_SS_OK);
}

}  // namespace
