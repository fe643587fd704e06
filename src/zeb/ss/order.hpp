// Order statistics of observations, for all methods that need them.
#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>

#include "common/threads.hpp"
#include "zeb/ss/sorting.hpp"
#include "zeb/ss/task.hpp"

namespace ss {

// The median of each variable; with weights the weighted one. Returns a ZebSSStatus, like the next.
template <class T> int medians(const Observations<T>& x, const ThreadServices* services, T* result);

// The median distance of each variable from its centre. Weights don't count.
template <class T>
int median_deviations(const Observations<T>& x, const T* centres, const ThreadServices* services, T* result);

// The quantile of one order of each variable, whose observations have weights: where the weight of the sorted
// observations reaches that part of the whole.
template <class T> int weighted_quantiles(const Observations<T>& x, T order, const ThreadServices* services, T* result);

// The median of n values, and their median distance from a centre. There is room_to_sort(n).
template <class T> T median(const T* values, std::int64_t n, std::int64_t* room) {
    return Ranks([=](std::int64_t i) { return values[i]; }, n, 1, room).quantile(T(0.5));
}
template <class T> T median_distance(const T* values, std::int64_t n, T centre, std::int64_t* room) {
    return Ranks([=](std::int64_t i) { return std::abs(values[i] - centre); }, n, 1, room).quantile(T(0.5));
}

// Calls work(item, values, room) for each of `count` variables, those listed or the first ones: with its observations
// side by side, and room for `size` keys. Returns a ZebSSStatus.
template <class T, class Work>
int for_each_variable(const Observations<T>& x, const std::int64_t* listed, std::int64_t count, std::int64_t size,
                      const ThreadServices* services, const Work& work) {
    using i64 = std::int64_t;
    constexpr i64 MOST_KEYS = i64(1) << 27;  // that all threads together take room for
    const i64 workers = wex::thread_count(services, count, x.n * count * 2);
    const auto variable = [=](i64 item) { return listed ? listed[item] : item; };

    // Observations that lie apart are copied, of several variables at once, as they share cache lines.
    const bool apart = x.next != 1;
    const i64 share = (count - 1) / workers + 1, most = (i64(1) << 24) / std::max<i64>(x.n, 1),
              together = apart ? std::clamp<i64>(std::min(share, most), 1, 32) : 1,
              groups = (count + together - 1) / together;
    const i64 room = (size + (apart ? together * x.n : 0) + 15) / 16 * 16;  // whole cache lines
    const i64 threads = std::clamp<i64>(MOST_KEYS / room, 1, std::min(workers, std::max<i64>(groups, 1)));
    const wex::Scratch<i64, 4096> rooms(threads, room);  // windows of some hundred numbers need no allocation
    if (!rooms) return ZEB_SS_NO_MEMORY;

    wex::for_each_item(services, groups, threads, [&](i64 group, i64 worker) {
        i64* const keys = &rooms[worker * room];
        T* const copy = reinterpret_cast<T*>(keys + size);
        const i64 first = group * together, end = std::min(first + together, count);
        for (i64 i = 0; apart && i < x.n; ++i)
            for (i64 item = first; item < end; ++item) copy[(item - first) * x.n + i] = x.at(i, variable(item));
        for (i64 item = first; item < end; ++item) {
            const T* const values = apart ? copy + (item - first) * x.n : x.x + variable(item) * x.apart;
            work(item, values, keys);
        }
    });
    return ZEB_SS_OK;
}

}  // namespace ss
