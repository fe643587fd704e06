#include "zeb/ss/order.hpp"

#include <cmath>
#include <limits>

namespace ss {
namespace {

using i64 = std::int64_t;

// Weights in units of 2^-62 of their total: whole numbers have exact sums, in any order.
template <class T> class Weights {
    const T* const weights;
    double part = 0;

  public:
    i64 sum = 0;

    Weights(const T* weights, i64 n) : weights(weights) {
        double total = 0;
        for (i64 i = 0; i < n; ++i) total += std::max(weights[i], T(0));
        part = 1 / std::max(total, std::numeric_limits<double>::min());
        for (i64 i = 0; i < n; ++i) sum += (*this)[i];
    }
    i64 operator[](i64 i) const { return i64(std::max(weights[i], T(0)) * part * 0x1p62); }
};

// The quantile of one variable.
template <class T>
T weighted_quantile(const T* values, const T* weights, const Weights<T>& units, i64 n, T order, Tagged* room) {
    // Observations without weight have no part in it, unless all are such.
    i64 count = 0;
    for (i64 i = 0; i < n; ++i)
        if (weights[i] > 0 || units.sum == 0) room[count++] = Tagged(key(values[i]), std::uint64_t(i));
    sort_keys(room, count);
    const auto value = [&](i64 k) { return number<T>(room[k].key()); };
    const auto weight = [&](i64 k) { return units[i64(room[k].tag())]; };

    // Orders and weights are rounded numbers: 0.1 + 0.2 is meant to be 0.3. What little of a weight k that may be:
    const auto rounding = [&](i64 k) {
        return std::min(units.sum >> (std::numeric_limits<T>::digits - 1), weight(k) >> 10);
    };
    const i64 wanted = i64((long double)(order)*units.sum), last = count - 1;
    i64 k = 0, before = 0, reached = weight(0);
    while (reached < wanted && k < last) before = reached, reached += weight(++k);
    if (k > 0 && wanted - before <= rounding(k - 1)) reached = before, --k;

    // An odd number of observations has one in the middle, which is not mixed with its neighbours.
    const bool odd = n % 2;
    if (reached <= wanted + rounding(k))
        return odd || k == last ? value(k) : between(value(k), value(units.sum == 0 ? last : k + 1), 0.5);
    const i64 as_much = i64((long double)(order) * (units.sum - weight(k)));
    if (k == 0 || (odd && std::abs(before - as_much) <= rounding(k))) return value(k);
    return between(value(k - 1), value(k), double(wanted - before) / double(reached - before));
}

}  // namespace

template <class T>
int weighted_quantiles(const Observations<T>& x, T order, const ThreadServices* services, T* result) {
    const Weights units(x.weights, x.n);
    return for_each_variable(x, nullptr, x.p, 2 * x.n, services, [&](i64 j, const T* values, i64* room) {
        result[j] = weighted_quantile(values, x.weights, units, x.n, order, reinterpret_cast<Tagged*>(room));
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
