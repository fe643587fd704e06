// Quantiles, and sorted observations.
#include "zeb/ss/order.hpp"

namespace ss {
namespace {

using i64 = std::int64_t;
using u64 = std::uint64_t;

template <class T> void write_sorted(const i64* keys, const Observations<T>& to, i64 j) {
    for (i64 i = 0; i < to.n; ++i) to.at(i, j) = number<T>(keys[i]);
}

template <class T> int quantiles(ZebSSTask* task, u64 estimates, u64 method, const ThreadServices* services) {
    Needs needs(task);
    needs.at_least(1, P).at_least(1, N).has(X).layout(X_STORAGE);
    if (estimates & ZEB_SS_QUANTILES)
        needs.has(QUANTILES)
            .has(QUANTILE_ORDERS)
            .at_least(0, QUANTILE_COUNT)
            .that([&] { return are_orders(task->array<T>(QUANTILE_ORDERS), task->integer(QUANTILE_COUNT)); },
                  ZEB_SS_BAD_QUANTILE_ORDERS);
    if (estimates & ZEB_SS_ORDER_STATS) needs.has(ORDER_STATS).layout(ORDER_STATS_STORAGE);
    needs.method(method, ZEB_SS_SUMS_FIRST);
    if (needs.status()) return needs.status();

    const Observations<T> x(*task);
    const Observations<T> sorted(task->array<T>(ORDER_STATS), x.n, x.p, task->integer(ORDER_STATS_STORAGE));
    const T* const orders = task->array<T>(QUANTILE_ORDERS);
    const i64 count = estimates & ZEB_SS_QUANTILES ? task->integer(QUANTILE_COUNT) : 0;
    const Selection selected(*task);
    if (!selected) return ZEB_SS_NO_MEMORY;
    return for_each_variable(
        x, selected.begin(), selected.size(), room_to_sort(x.n), services, [&](i64 item, const T* values, i64* room) {
            Ranks ranks([=](i64 i) { return values[i]; }, x.n, estimates & ZEB_SS_ORDER_STATS ? x.n : count, room);
            if (estimates & ZEB_SS_ORDER_STATS) write_sorted(ranks.sorted(), sorted, item);
            for (i64 k = 0; k < count; ++k) task->array<T>(QUANTILES)[item * count + k] = ranks.quantile(orders[k]);
        });
}

template <class T> int sort(ZebSSTask* task, u64, u64 method, const ThreadServices* services) {
    const auto in_place = [&] { return task->array<T>(SORTED) == task->array<T>(X); };
    const auto by_variable = [&](Field storage) { return bool(task->integer(storage) & ZEB_SS_BY_VARIABLE); };
    Needs needs(task);
    needs.at_least(1, P)
        .at_least(1, N)
        .has(X)
        .has(X_STORAGE)
        .has(SORTED)
        .has(SORTED_STORAGE)
        .that([&] { return !in_place() || by_variable(X_STORAGE) == by_variable(SORTED_STORAGE); }, ZEB_SS_NO_STORAGE)
        .that([&] { return !in_place() || !task->has(SELECTION); }, ZEB_SS_SORTS_SELECTION)
        .layout(X_STORAGE)
        .layout(SORTED_STORAGE)
        .method(method, ZEB_SS_SORT);
    if (needs.status()) return needs.status();

    const Observations<T> x(*task), sorted(task->array<T>(SORTED), x.n, x.p, task->integer(SORTED_STORAGE));
    const Selection selected(*task);
    if (!selected) return ZEB_SS_NO_MEMORY;
    return for_each_variable(x, selected.begin(), selected.size(), x.n, services,
                             [&](i64 item, const T* values, i64* room) {
                                 std::transform(values, values + x.n, room, key<T>);
                                 sort_keys(room, x.n);
                                 write_sorted(room, sorted, item);
                             });
}

template <class T> int weighted_median(ZebSSTask* task, u64, u64, const ThreadServices* services) {
    Needs needs(task);
    needs.at_least(1, P)
        .at_least(1, N)
        .has(X)
        .has(X_STORAGE)
        .has(WEIGHTS)
        .has(QUANTILE_ORDERS)
        .has(QUANTILES)
        .that([&] { return are_orders(task->array<T>(QUANTILE_ORDERS), 1); }, ZEB_SS_BAD_QUANTILE_ORDERS);
    if (needs.status()) return needs.status();
    // Whatever is not by variable is by observation here.
    const i64 storage = task->integer(X_STORAGE) == ZEB_SS_BY_VARIABLE ? ZEB_SS_BY_VARIABLE : ZEB_SS_BY_OBSERVATION;
    const Observations<T> x(task->array<T>(X), task->integer(N), task->integer(P), storage, task->array<T>(WEIGHTS));
    return weighted_quantiles(x, task->array<T>(QUANTILE_ORDERS)[0], services, task->array<T>(QUANTILES));
}

}  // namespace
}  // namespace ss

using namespace ss;
ZEB_SS_ENTRIES(Quantiles, quantiles)
ZEB_SS_ENTRIES(WMedian, weighted_median)
ZEB_SS_ENTRIES(Sort, sort)
