// Order statistics beside plain loops and the standard library's functions on the same data.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <numeric>

#include "statistics.hpp"

namespace {

auto quantiles(std::uint64_t estimates, std::int64_t count) {
    return [=](Sample& s) {
        std::vector<double> orders;
        for (std::int64_t k = 1; k <= count; ++k) orders.push_back(double(k) / double(count + 1));
        s.integers(ZEB_SS_FIELD_QUANTILE_COUNT, {count});
        s.numbers(ZEB_SS_FIELD_QUANTILE_ORDERS, orders);
        s.numbers(ZEB_SS_FIELD_QUANTILES, std::vector<double>(count * s.p));
        s.numbers(ZEB_SS_FIELD_ORDER_STATS, std::vector<double>(s.n * s.p));
        s.integers(ZEB_SS_FIELD_ORDER_STATS_STORAGE, {s.storage});
        return [=, task = s.task] { return _zebdSSQuantiles(task, estimates, ZEB_SS_SUMS_FIRST, nullptr); };
    };
}
auto weighted_median(Sample& s) {
    s.numbers(ZEB_SS_FIELD_WEIGHTS, std::vector<double>(s.n, 1.5));
    s.numbers(ZEB_SS_FIELD_QUANTILE_ORDERS, {0.5});
    s.numbers(ZEB_SS_FIELD_QUANTILES, std::vector<double>(s.p));
    return [task = s.task] { return _zebdSSWMedian(task, 0, 0, nullptr); };
}
auto deviations(std::uint64_t estimates) {
    return [=](Sample& s) {
        s.numbers(ZEB_SS_FIELD_MEDIAN_ABS_DEV, std::vector<double>(s.p));
        s.numbers(ZEB_SS_FIELD_MEAN_ABS_DEV, std::vector<double>(s.p));
        return [=, task = s.task] { return _zebdSSMAD(task, estimates, ZEB_SS_SUMS_FIRST, nullptr); };
    };
}
auto extremes(Sample& s) {
    s.numbers(ZEB_SS_FIELD_MIN, std::vector<double>(s.p));
    s.numbers(ZEB_SS_FIELD_MAX, std::vector<double>(s.p));
    return [task = s.task] { return _zebdSSMinmax(task, ZEB_SS_MIN | ZEB_SS_MAX, ZEB_SS_ONE_PASS, nullptr); };
}
// All observations in one block, into a new summary.
auto stream(double accuracy) {
    return [=](Sample& s) {
        s.integers(ZEB_SS_FIELD_STREAM_PARAM_COUNT, {1});
        s.integers(ZEB_SS_FIELD_STREAM_ORDER_COUNT, {3});
        s.numbers(ZEB_SS_FIELD_STREAM_PARAMS, {accuracy});
        s.numbers(ZEB_SS_FIELD_STREAM_ORDERS, {0.25, 0.5, 0.75});
        s.numbers(ZEB_SS_FIELD_STREAM_QUANTILES, std::vector<double>(3 * s.p));
        return [task = s.task] {
            __zebSQuantilesFreeBuffers(task);
            return _zebdSSStreamQuantiles(task, 0, ZEB_SS_STREAM_QUANTILES, nullptr);
        };
    };
}

// Copies each variable and calls use(begin, end) for the copy.
template <class Use> auto plain(const Use& use) {
    return [=](Sample& s) {
        double* const copy = s.numbers(ZEB_SS_FIELD_SORTED, std::vector<double>(s.n));
        return [=, &s] {
            for (std::int64_t j = 0; j < s.p; ++j) {
                for (std::int64_t i = 0; i < s.n; ++i) copy[i] = s.at(i, j);
                use(copy, copy + s.n);
            }
            return 0;
        };
    };
}
const auto select_middle = [](double* begin, double* end) { std::nth_element(begin, begin + (end - begin) / 2, end); };
const auto sort = [](double* begin, double* end) { std::sort(begin, end); };

// The median of each window of so many numbers in a series. Items are windows.
constexpr std::int64_t WINDOW = 50;
const std::vector<Shape> SERIES = {{"series of 100000", 100'000, 1, ZEB_SS_BY_VARIABLE}};
auto rolling_median(Sample& s) {
    s.integers(ZEB_SS_FIELD_N, {WINDOW});
    return [&s, median = quantiles(ZEB_SS_QUANTILES, 1)(s)] {
        int status = 0;
        for (std::int64_t i = 0; i + WINDOW <= s.n; ++i) {
            __zebdSSEditTask(s.task, ZEB_SS_FIELD_X, &s.x[i]);
            status |= median();
        }
        return status;
    };
}
auto plain_rolling_median(Sample& s) {
    return [&s] {
        double window[WINDOW], sum = 0;
        for (std::int64_t i = 0; i + WINDOW <= s.n; ++i) {
            std::copy_n(&s.x[i], WINDOW, window);
            select_middle(window, window + WINDOW);
            sum += window[WINDOW / 2];
        }
        benchmark::DoNotOptimize(sum);
        return 0;
    };
}

const auto mean_deviation = [](double* begin, double* end) {
    const double mean = std::accumulate(begin, end, 0.0) / double(end - begin);
    *begin = std::accumulate(begin, end, 0.0, [=](double sum, double x) { return sum + std::abs(x - mean); });
};
const auto find_extremes = [](double* begin, double* end) {
    double least = *begin, greatest = *begin;
    for (const double* x = begin; x < end; ++x) least = std::min(least, *x), greatest = std::max(greatest, *x);
    begin[0] = least, begin[1] = greatest;
};

const bool MEASURED =
    measure("Median", quantiles(ZEB_SS_QUANTILES, 1)) && measure("Median, std::nth_element", plain(select_middle)) &&
    measure("Rolling median of 50", rolling_median, SERIES) &&
    measure("Rolling median of 50, std::nth_element", plain_rolling_median, SERIES) &&
    measure("Quartiles", quantiles(ZEB_SS_QUANTILES, 3)) && measure("Percentiles", quantiles(ZEB_SS_QUANTILES, 99)) &&
    measure("Order statistics", quantiles(ZEB_SS_ORDER_STATS, 0)) &&
    measure("Order statistics, std::sort", plain(sort)) && measure("Weighted median", weighted_median) &&
    measure("Streaming quartiles, accuracy 0.1", stream(0.1)) &&
    measure("Streaming quartiles, accuracy 0.001", stream(0.001)) &&
    measure("Median absolute deviation", deviations(ZEB_SS_MEDIAN_ABS_DEV)) &&
    measure("Mean absolute deviation", deviations(ZEB_SS_MEAN_ABS_DEV)) &&
    measure("Mean absolute deviation, plain loop", plain(mean_deviation)) && measure("Extremes", extremes) &&
    measure("Extremes, plain loop", plain(find_extremes));

}  // namespace
