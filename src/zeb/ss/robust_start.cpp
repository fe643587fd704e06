// The covariance of two standardised variables is a quarter of the difference between the variances of their sum and
// their difference, so a variance that withstands outliers gives a covariance that does. The eigenvectors of these
// covariances are directions in which the data spread independently: the distances along them add up.
#include "zeb/ss/robust_start.hpp"

#include <array>
#include <cmath>
#include <numeric>

#include "zeb/ss/covariance.hpp"
#include "zeb/ss/order.hpp"

namespace ss {
namespace {

using i64 = std::int64_t;

// The sums of terms(i), an array, over n values, in vectors.
template <class Terms> auto sum(i64 n, const Terms& terms) {
    constexpr int LANES = 16, COUNT = std::tuple_size_v<decltype(terms(n))>;
    double lanes[COUNT][LANES] = {};
    std::array<double, COUNT> total = {};
    i64 i = 0;
    for (; i + LANES <= n; i += LANES) {
        for (int k = 0; k < LANES; ++k) {
            const auto term = terms(i + k);
            for (int q = 0; q < COUNT; ++q) lanes[q][k] += term[q];
        }
    }
    for (; i < n; ++i) {
        const auto term = terms(i);
        for (int q = 0; q < COUNT; ++q) total[q] += term[q];
    }
    for (int q = 0; q < COUNT; ++q) total[q] = std::accumulate(lanes[q], lanes[q] + LANES, total[q]);
    return total;
}

// The centre and the variance of n numbers. Those far from the median count little or not at all for the centre, and
// those far from the centre count no more than nearer ones for the variance; their median distance is the measure. What
// is infinite or no number is far from both.
struct Bulk {
    double centre, variance;

    template <class T> Bulk(const T* x, i64 n, i64* room) {
        constexpr double FAR_FROM_MEDIAN = 4.5, FAR_FROM_CENTRE = 3;
        const T middle = median(x, n, room);
        const double measure = median_distance(x, n, middle, room), inverse = measure > 0 ? 1 / measure : 0;
        const double inverse_of_far = inverse / FAR_FROM_MEDIAN;
        const auto [weight, weighted] = sum(n, [=](i64 i) {
            const double distance = x[i] - middle, u = distance * inverse_of_far, rest = 1 - u * u;
            const double root = rest >= 0 ? rest : 0, near = rest >= 0 ? distance : 0;
            return std::array{root * root, root * root * near};
        });
        centre = middle + weighted / weight;
        variance = measure * measure / n * sum(n, [=, centre = centre](i64 i) {
                       const double v = (x[i] - centre) * inverse;
                       return std::array{std::min(FAR_FROM_CENTRE * FAR_FROM_CENTRE, v * v)};
                   })[0];
    }
    double inverse_deviation() const { return variance > 0 ? 1 / std::sqrt(variance) : 0; }
};

}  // namespace

template <class T> int distances_from_bulk(const Observations<T>& x, const ThreadServices* services, T* result) {
    const i64 n = x.n, p = x.p, pairs = p * (p - 1) / 2, threads = n * p < 10000 ? 1 : wex::thread_count(services, p);
    const bool apart = x.next != 1;  // the observations of a variable, which are copied then
    const wex::Scratch<T> copy(apart ? n : 0, p), series(threads, 2 * n);
    const i64 keys = room_to_sort(n);
    const wex::Scratch<i64> rooms(threads, keys);
    if (!copy || !series || !rooms) return ZEB_SS_NO_MEMORY;
    const Eigen::Map<const Matrix<T>> variables(apart ? copy.data() : x.x, n, p);

    Column<T> scales(p);
    wex::for_each_item(services, p, threads, [&](i64 j, i64 worker) {
        for (i64 i = 0; apart && i < n; ++i) copy[j * n + i] = x.at(i, j);
        scales[j] = T(Bulk(variables.col(j).data(), n, &rooms[worker * keys]).inverse_deviation());
    });

    // Most observations of a variable without a scale are the same: it is a direction of its own, without variance.
    Matrix<T> covariances = Matrix<T>::Zero(p, p);
    covariances.diagonal() = (scales.array() > 0).select(Column<T>::Ones(p), T(0));
    wex::for_each_item(services, pairs, threads, [&](i64 pair, i64 worker) {
        const i64 j = i64((1 + std::sqrt(1 + 8 * double(pair))) / 2), i = pair - j * (j - 1) / 2;  // i < j
        const T *const a = variables.col(i).data(), *const b = variables.col(j).data(), scale_a = scales[i],
                       scale_b = scales[j];
        T *const sums = &series[worker * 2 * n], *const differences = sums + n;
        for (i64 k = 0; k < n; ++k) {
            const T u = scale_a * a[k], v = scale_b * b[k];
            sums[k] = u + v, differences[k] = u - v;
        }
        i64* const room = &rooms[worker * keys];
        covariances(j, i) = T((Bulk(sums, n, room).variance - Bulk(differences, n, room).variance) / 4);
    });

    const Eigen::SelfAdjointEigenSolver<Matrix<T>> solver(covariances);
    if (solver.info() != Eigen::Success) return ZEB_SS_ROBUST_EIGENVALUES_FAILED;
    const Matrix<T>& vectors = solver.eigenvectors();
    const double least = ONLY_ROUNDING<T> * solver.eigenvalues()[p - 1];
    Matrix<T> directions = scales.asDiagonal() * vectors;
    Column<T> centre(p);  // along the directions
    const int status = for_each_product(services, p, threads, [&](i64 k, i64 worker) {
        ColumnView<T> along(&series[worker * 2 * n], n);
        along.noalias() = variables * directions.col(k);
        const Bulk bulk(along.data(), n, &rooms[worker * keys]);
        centre[k] = T(bulk.centre);
        // Where there is only rounding, a direction has no part in the distances.
        directions.col(k) *= bulk.variance > least ? T(bulk.inverse_deviation()) : 0;
    });
    if (status) return status;
    // A variable without a scale has no part in them.
    centre = (scales.array() > 0).select((vectors * centre).array() / scales.array(), T(0));
    return distances(x, centre.data(), directions, services, result);
}

template int distances_from_bulk(const Observations<double>&, const ThreadServices*, double*);
template int distances_from_bulk(const Observations<float>&, const ThreadServices*, float*);

}  // namespace ss
