// Median and mean absolute deviation.
#include "zeb/ss/order.hpp"
#include "zeb/ss/sums.hpp"

namespace ss {
namespace {

using i64 = std::int64_t;
using u64 = std::uint64_t;

template <class T>
int median_deviation(const ZebSSTask& task, const Observations<T>& x, const Selection& selected, u64 method,
                     const ThreadServices* services) {
    if (!(method & ZEB_SS_SUMS_FIRST)) return ZEB_SS_BAD_METHOD;
    return for_each_variable(
        x, selected.begin(), selected.size(), room_to_sort(x.n), services, [&](i64 item, const T* values, i64* room) {
            const T centre = median(values, x.n, room);
            task.array<T>(MEDIAN_ABS_DEV)[selected[item]] = median_distance(values, x.n, centre, room);
        });
}

template <class T>
int mean_deviation(const ZebSSTask& task, const Observations<T>& x, const Selection& selected, u64 method,
                   const ThreadServices* services) {
    const bool given_mean = method & ZEB_SS_GIVEN_MEAN;
    Needs needs(&task);
    needs.has(MEAN_ABS_DEV).method(method, ZEB_SS_SUMS_FIRST | ZEB_SS_GIVEN_MEAN);
    if (given_mean) needs.has(MEAN);
    if (needs.status()) return needs.status();

    const Observations<T> some = x.only(selected);
    const wex::Scratch<T> centres(selected.size());
    if (!centres) return ZEB_SS_NO_MEMORY;
    for (i64 a = 0; given_mean && a < selected.size(); ++a) centres[a] = task.array<T>(MEAN)[selected[a]];
    int status = given_mean ? ZEB_SS_OK : means(some, services, centres.data());
    if (!status) status = mean_distances(some, centres.data(), services, centres.data());
    for (i64 a = 0; !status && a < selected.size(); ++a) task.array<T>(MEAN_ABS_DEV)[selected[a]] = centres[a];
    return status;
}

template <class T> int deviations(ZebSSTask* task, u64 estimates, u64 method, const ThreadServices* services) {
    Needs needs(task);
    needs.at_least(1, P).at_least(1, N).storage(X_STORAGE, {ZEB_SS_BY_VARIABLE, ZEB_SS_BY_OBSERVATION}).has(X);
    if (estimates & ZEB_SS_MEDIAN_ABS_DEV) needs.has(MEDIAN_ABS_DEV);
    if (needs.status()) return needs.status();

    const Observations<T> x(*task);
    const Selection selected(*task);
    if (!selected) return ZEB_SS_NO_MEMORY;
    // Either is computed when the other cannot be.
    int status = ZEB_SS_OK;
    if (estimates & ZEB_SS_MEDIAN_ABS_DEV) status = median_deviation(*task, x, selected, method, services);
    if (estimates & ZEB_SS_MEAN_ABS_DEV) {
        const int second = mean_deviation(*task, x, selected, method, services);
        if (!status) status = second;
    }
    return status;
}

}  // namespace
}  // namespace ss

using namespace ss;
ZEB_SS_ENTRIES(MAD, deviations)
