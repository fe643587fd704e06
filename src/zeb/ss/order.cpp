#include "zeb/ss/order.hpp"

#include <cmath>

namespace ss {
namespace {

using i64 = std::int64_t;

// The quantile of one variable, where observations weigh `total` together.
template <class T> T weighted_quantile(const T* values, const T* weights, i64 n, T order, double total, Tagged* room) {
    // Those without weight have no part in it, unless all are such.
    i64 count = 0;
    for (i64 i = 0; i < n; ++i)
        if (weights[i] > 0 || total == 0) room[count++] = Tagged(key(values[i]), std::uint64_t(i));
    sort_keys(room, count);
    const auto value = [&](i64 k) { return number<T>(room[k].key()); };
    const auto weight = [&](i64 k) { return double(weights[room[k].tag()]); };

    const double wanted = double(order) * total;
    const i64 last = count - 1;
    i64 k = 0;
    double before = 0, reached = weight(0);
    while (reached < wanted && k < last) before = reached, reached += weight(++k);

    // An odd number of observations has one in the middle, which is not mixed with its neighbours.
    const bool odd = n % 2;
    if (reached <= wanted)
        return odd || k == last ? value(k) : between(value(k), value(total == 0 ? last : k + 1), 0.5);
    if (k == 0 || (odd && before == double(order) * (total - weight(k)))) return value(k);
    return between(value(k - 1), value(k), (wanted - before) / (reached - before));
}

}  // namespace

template <class T>
int weighted_quantiles(const Observations<T>& x, T order, const ThreadServices* services, T* result) {
    double total = 0;
    for (i64 i = 0; i < x.n; ++i)
        if (x.weights[i] > 0) total += double(x.weights[i]);
    return for_each_variable(x, nullptr, x.p, 2 * x.n, services, [&](i64 j, const T* values, i64* room) {
        result[j] = weighted_quantile(values, x.weights, x.n, order, total, reinterpret_cast<Tagged*>(room));
    });
}

template <class T> int medians(const Observations<T>& x, const ThreadServices* services, T* result) {
    if (x.weights) return weighted_quantiles(x, T(0.5), services, result);
    return for_each_variable(x, nullptr, x.p, room_to_sort(x.n), services,
                             [&](i64 j, const T* values, i64* room) { result[j] = median(values, x.n, room); });
}

template <class T>
int median_deviations(const Observations<T>& x, const T* centres, const ThreadServices* services, T* result) {
    return for_each_variable(x, nullptr, x.p, room_to_sort(x.n), services, [&](i64 j, const T* values, i64* room) {
        result[j] = median_distance(values, x.n, centres[j], room);
    });
}

#define INSTANTIATE(T)                                                                     \
    template int weighted_quantiles(const Observations<T>&, T, const ThreadServices*, T*); \
    template int medians(const Observations<T>&, const ThreadServices*, T*);               \
    template int median_deviations(const Observations<T>&, const T*, const ThreadServices*, T*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace ss
