// Outlier detection: a subset without outliers grows as long as observations lie close to it, by their Mahalanobis
// distance from its mean.
#include <cmath>
#include <numeric>

#include "zeb/ss/covariance.hpp"
#include "zeb/ss/order.hpp"
#include "zeb/ss/sums.hpp"

namespace ss {
namespace {

using i64 = std::int64_t;
using u64 = std::uint64_t;

template <class T> struct Parameters {
    bool from_median = true;  // where the first subset comes from, else from the mean
    T alpha = T(0.05),
      epsilon = T(0.005);  // part of ordinary observations beyond the limit; change of size that counts

    explicit Parameters(const ZebSSTask& task) {
        const T* const given = task.array<T>(OUTLIER_PARAMS);
        if (!given || task.integer(OUTLIER_PARAM_COUNT) != 3) return;
        from_median = !(given[0] >= 1 && given[0] < 2);
        if (!(given[1] < 0 || given[1] > 1)) alpha = given[1];
        if (!(given[2] <= 0)) epsilon = given[2];
    }
};

// The distances of all observations from a first centre: the mean, or the medians, around which all directions count
// alike.
template <class T>
int first_distances(const Observations<T>& x, bool from_median, const ThreadServices* services, T* centre, T* matrix,
                    T* distance) {
    if (!from_median) {
        if (int status = mean_and_covariance(x, services, centre, matrix)) return status;
        if (int status = invert_covariance(x.p, matrix)) return status;
        return distances(x, centre, matrix, services, distance);
    }
    if (int status = medians(x, services, centre)) return status;
    std::fill_n(matrix, x.p * x.p, T(0));
    for (i64 j = 0; j < x.p; ++j) matrix[j * x.p + j] = 1;
    return distances(x, centre, matrix, services, distance);
}

template <class T> int detect(const ZebSSTask& task, const ThreadServices* services) {
    constexpr int MOST_PASSES = 100;  // where the size keeps changing
    const Parameters<T> parameters(task);
    const Observations<T> x(task);
    const i64 p = x.p, n = x.n, smallest = 5 * p;
    T* const result = task.array<T>(OUTLIER_WEIGHTS);
    const wex::Scratch<T> numbers(p * (p + 1) + 2 * n);
    const wex::Scratch<i64> nearest(n);
    if (!numbers || !nearest) return ZEB_SS_NO_MEMORY;
    T *const matrix = numbers.data(), *const centre = matrix + p * p, *const distance = centre + p,
             *const weights = distance + n;
    const auto weight = [&](i64 i) { return x.weights ? x.weights[i] : T(1); };

    // The first subset: the observations nearest to the centre, the earlier one of two at the same distance.
    std::fill_n(result, n, T(0));
    if (int status = first_distances(x, parameters.from_median, services, centre, matrix, distance)) return status;
    std::iota(nearest.data(), nearest.data() + n, i64(0));
    const auto closer = [&](i64 i, i64 j) {
        const T a = std::isnan(distance[i]) ? INFINITY : distance[i],
                b = std::isnan(distance[j]) ? INFINITY : distance[j];
        return a < b || (a == b && i < j);
    };
    std::nth_element(nearest.data(), nearest.data() + smallest - 1, nearest.data() + n, closer);
    std::fill_n(weights, n, T(0));
    for (i64 k = 0; k < smallest; ++k) weights[nearest[k]] = weight(nearest[k]);

    // Beyond the limit lies a part alpha of normal data. It is wider while the subset, which the nearest observations
    // make, is small.
    const double limit = std::sqrt(__zebdChi2ICDF(double(p), 1 - double(parameters.alpha)));
    const double correction = 1 + (p + 1.0) / (n - p) + 2.0 / (n - 1 - 3.0 * p), middle = (n + p + 1) * 0.5;
    i64 size = smallest;
    for (int pass = 0; pass < MOST_PASSES; ++pass) {
        Observations<T> subset = x;
        subset.weights = weights;
        int status = mean_and_covariance(subset, services, centre, matrix);
        if (!status) status = invert_covariance(p, matrix);
        if (!status) status = distances(x, centre, matrix, services, distance);
        if (status) {
            std::copy_n(weights, n, result);
            return status;
        }
        const double cut = limit * (correction + std::max(0.0, (middle - size) / (middle + size)));
        const i64 before = std::exchange(size, 0);
        for (i64 i = 0; i < n; ++i) {
            const bool inside = distance[i] < T(cut);
            weights[i] = inside ? weight(i) : T(0);
            size += inside;
        }
        if (size >= n || !(std::abs(double(size - before)) / before >= parameters.epsilon)) break;
    }
    std::copy_n(weights, n, result);
    return size > smallest ? ZEB_SS_OK : ZEB_SS_NO_RESULT;
}

template <class T> int outliers(ZebSSTask* task, u64, u64 method, const ThreadServices* services) {
    Needs needs(task);
    needs.at_least(1, P).has(N).that([&] { return task->integer(N) / 5 >= task->integer(P); }, ZEB_SS_BAD_N);
    needs.that([&] { return task->has(X_STORAGE); }, ZEB_SS_BAD_STORAGE)
        .storage(X_STORAGE, {ZEB_SS_BY_VARIABLE, ZEB_SS_BY_OBSERVATION})
        .has(OUTLIER_WEIGHTS)
        .method(method, ZEB_SS_FIND_OUTLIERS)
        .has(X);
    return needs.status() ? needs.status() : detect<T>(*task, services);
}

}  // namespace
}  // namespace ss

using namespace ss;
ZEB_SS_ENTRIES(OutliersDetection, outliers)
