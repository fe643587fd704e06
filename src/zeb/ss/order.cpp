// Medians, and quantiles of observations with weights.
#include "zeb/ss/order.hpp"

#include <cmath>
#include <limits>

namespace ss {
namespace {

using i64 = std::int64_t;

// Weights in units of a power of two, of which there are less than 2^62 together: whole numbers have exact sums. What
// is negative or not a number counts as 0; what is larger than 2^960, or infinite, as that: any number of these have a
// finite sum.
template <class T> class Weights {
    const T* const weights;
    double scale;

    double positive(i64 i) const { return std::min<double>(std::max(T(0), weights[i]), 0x1p960); }

  public:
    i64 total = 0;

    Weights(const T* weights, i64 n) : weights(weights) {
        double sum = 0;
        for (i64 i = 0; i < n; ++i) sum += positive(i);
        scale = std::ldexp(0.5, -std::ilogb(std::max(sum, std::numeric_limits<double>::min())));
        for (i64 i = 0; i < n; ++i) total += (*this)[i];
    }
    bool counts(i64 i) const { return weights[i] > 0 || total == 0; }  // unless all are 0, those have no part in it
    i64 operator[](i64 i) const { return i64(positive(i) * scale * 0x1p62); }
};

// The quantile of one variable. Weights are added up in the order of the values until they reach the wanted part. Where
// one reaches it exactly, the quantile is the middle of its value and the next; where it goes beyond, as far on from
// the value before as the part is from the sum before. If all weigh 0, the last value counts as the next.
template <class T> T weighted_quantile(const T* values, const Weights<T>& weights, i64 n, T order, Tagged* room) {
    i64 count = 0;
    for (i64 i = 0; i < n; ++i)
        if (weights.counts(i)) room[count++] = Tagged(key(values[i]), std::uint64_t(i));
    sort_keys(room, count);
    const i64 last = count - 1;
    const auto value = [&](i64 k) { return number<T>(room[k].key()); };
    const auto weight = [&](i64 k) { return weights[i64(room[k].tag)]; };
    const auto part_of = [&](i64 sum) { return i64(order * static_cast<long double>(sum)); };

    // Orders and weights are rounded numbers: 0.1 + 0.2 is meant to reach 0.3. The sum up to k may be so much off, if
    // that is next to nothing of the weights on both sides.
    const auto rounding = [&](i64 k) {
        return std::min(weights.total >> (std::numeric_limits<T>::digits - 1),
                        std::min(weight(k), weight(std::min(k + 1, last))) >> 10);
    };
    const i64 wanted = part_of(weights.total);
    i64 k = 0, before = 0, reached = weight(0);
    while (reached < wanted && k < last) before = reached, reached += weight(++k);
    if (k > 0 && wanted - before <= rounding(k - 1)) reached = before, --k;

    // An odd number of observations has one in the middle, which is not mixed with its neighbours.
    const bool odd = n % 2;
    if (reached <= wanted + rounding(k))
        return odd || k == last ? value(k) : between(value(k), value(weights.total == 0 ? last : k + 1), 0.5);
    if (k == 0 || (odd && std::abs(before - part_of(weights.total - weight(k))) <= rounding(k))) return value(k);
    return between(value(k - 1), value(k), double(wanted - before) / double(reached - before));
}

}  // namespace

template <class T>
int weighted_quantiles(const Observations<T>& x, T order, const ThreadServices* services, T* result) {
    const Weights weights(x.weights, x.n);
    return for_each_variable(x, nullptr, x.p, 2 * x.n, services, [&](i64 j, const T* values, i64* room) {
        result[j] = weighted_quantile(values, weights, x.n, order, reinterpret_cast<Tagged*>(room));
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
