// Basic estimates beside plain loops over the same data.
#include <algorithm>
#include <cstdint>
#include <utility>

#include "statistics.hpp"

namespace {

const std::vector<Shape> MATRIX_SHAPES = {{"200000 x 5 by observation", 200'000, 5, ZEB_SS_BY_OBSERVATION},
                                          {"20000 x 64 by variable", 20'000, 64, ZEB_SS_BY_VARIABLE},
                                          {"20000 x 64 by observation", 20'000, 64, ZEB_SS_BY_OBSERVATION},
                                          {"4000 x 512 by variable", 4'000, 512, ZEB_SS_BY_VARIABLE},
                                          {"4000 x 512 by observation", 4'000, 512, ZEB_SS_BY_OBSERVATION}};

// Genes by samples, shares by days. The last is larger than most caches.
const std::vector<Shape> MANY_VARIABLES = {{"100 x 1000 by variable", 100, 1000, ZEB_SS_BY_VARIABLE},
                                           {"100 x 1000 by observation", 100, 1000, ZEB_SS_BY_OBSERVATION},
                                           {"5000 x 1000 by variable", 5000, 1000, ZEB_SS_BY_VARIABLE}};

auto basic(std::uint64_t estimates) {
    return [=](Sample& s) {
        const std::size_t p = s.p;
        for (ZebSSField field :
             {ZEB_SS_FIELD_MEAN, ZEB_SS_FIELD_RAW_MOMENT2, ZEB_SS_FIELD_RAW_MOMENT3, ZEB_SS_FIELD_RAW_MOMENT4,
              ZEB_SS_FIELD_CENTRAL_MOMENT2, ZEB_SS_FIELD_CENTRAL_MOMENT4, ZEB_SS_FIELD_KURTOSIS})
            s.numbers(field, std::vector<double>(p));
        if (estimates & ZEB_SS_COV) s.numbers(ZEB_SS_FIELD_COV, std::vector<double>(p * p));
        s.integers(ZEB_SS_FIELD_COV_STORAGE, {ZEB_SS_FULL});
        return [=, task = s.task] { return _zebdSSBasic(task, estimates, ZEB_SS_ONE_PASS, nullptr); };
    };
}

// The same without one of the variables.
auto but_one(std::uint64_t estimates) {
    return [=](Sample& s) {
        std::vector<std::int64_t> selection(s.p, 1);
        selection[s.p / 2] = 0;
        s.integers(ZEB_SS_FIELD_SELECTION, std::move(selection));
        return basic(estimates)(s);
    };
}

// The sums of the first K powers, with the loops in the order in which the data lie.
template <int K> auto plain_powers(Sample& s) {
    double* const sums = s.numbers(ZEB_SS_FIELD_MEAN, std::vector<double>(4 * s.p));
    return [&s, sums] {
        const std::int64_t n = s.n, p = s.p;
        const double* const x = s.x.data();
        std::fill_n(sums, K * p, 0.0);
        const auto add = [](double value, double* sum, std::int64_t distance) {
            double power = 1;
            for (int k = 0; k < K; ++k) sum[k * distance] += power *= value;
        };
        if (s.storage == ZEB_SS_BY_VARIABLE) {
            for (std::int64_t j = 0; j < p; ++j) {
                double local[K] = {};
                for (std::int64_t i = 0; i < n; ++i) add(x[j * n + i], local, 1);
                for (int k = 0; k < K; ++k) sums[k * p + j] = local[k];
            }
        } else {
            for (std::int64_t i = 0; i < n; ++i)
                for (std::int64_t j = 0; j < p; ++j) add(x[i * p + j], &sums[j], p);
        }
        return 0;
    };
}

// The sums of products of every two variables.
auto plain_products(Sample& s) {
    double* const sums = s.numbers(ZEB_SS_FIELD_COV, std::vector<double>(s.p * s.p));
    return [&s, sums] {
        const std::int64_t n = s.n, p = s.p;
        const double* const x = s.x.data();
        std::fill_n(sums, p * p, 0.0);
        if (s.storage == ZEB_SS_BY_VARIABLE) {
            for (std::int64_t i = 0; i < p; ++i)
                for (std::int64_t j = 0; j <= i; ++j)
                    for (std::int64_t k = 0; k < n; ++k) sums[i * p + j] += x[i * n + k] * x[j * n + k];
        } else {
            for (std::int64_t k = 0; k < n; ++k)
                for (std::int64_t i = 0; i < p; ++i)
                    for (std::int64_t j = 0; j <= i; ++j) sums[i * p + j] += x[k * p + i] * x[k * p + j];
        }
        return 0;
    };
}

const bool MEASURED = measure("Mean", basic(ZEB_SS_MEAN)) && measure("Mean, plain loop", plain_powers<1>) &&
                      measure("Kurtosis", basic(ZEB_SS_KURTOSIS)) && measure("Kurtosis, plain loop", plain_powers<4>) &&
                      measure("Mean", basic(ZEB_SS_MEAN), MANY_VARIABLES) &&
                      measure("Mean, plain loop", plain_powers<1>, MANY_VARIABLES) &&
                      measure("Variance", basic(ZEB_SS_CENTRAL_MOMENT2), MANY_VARIABLES) &&
                      measure("Variance, plain loop", plain_powers<2>, MANY_VARIABLES) &&
                      measure("Covariance", basic(ZEB_SS_COV), MATRIX_SHAPES) &&
                      measure("Covariance, plain loop", plain_products, MATRIX_SHAPES) &&
                      measure("Mean of all variables but one", but_one(ZEB_SS_MEAN), MATRIX_SHAPES) &&
                      measure("Covariance of all variables but one", but_one(ZEB_SS_COV), MATRIX_SHAPES);

}  // namespace
