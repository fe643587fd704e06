// Order statistics beside the standard library's functions on the same data.
#include <algorithm>
#include <cmath>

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

// Copies each variable and calls use(begin, end) for the copy.
template <class Use> auto plain(const Use& use) {
    return [=](Sample& s) {
        double* const copy = s.numbers(ZEB_SS_FIELD_QUANTILES, std::vector<double>(s.n));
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

const std::vector<Shape> WIDE = {{"4000 x 512 by observation", 4'000, 512, ZEB_SS_BY_OBSERVATION},
                                 {"200000 x 5 by observation", 200'000, 5, ZEB_SS_BY_OBSERVATION}};
const bool MEASURED =
    measure("Median", quantiles(ZEB_SS_QUANTILES, 1), WIDE) && measure("Median", quantiles(ZEB_SS_QUANTILES, 1)) &&
    measure("Median, std::nth_element", plain(select_middle)) && measure("Quartiles", quantiles(ZEB_SS_QUANTILES, 3)) &&
    measure("Percentiles", quantiles(ZEB_SS_QUANTILES, 99)) &&
    measure("Order statistics", quantiles(ZEB_SS_ORDER_STATS, 0)) &&
    measure("Order statistics, std::sort", plain(sort));

}  // namespace
