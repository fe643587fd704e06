// Covariance matrices as measures of distance, for all methods that need them. They are full, p x p.
#pragma once
#include <cmath>
#include <cstdint>
#include <limits>

#include "zeb/ss/matrices.hpp"

namespace ss {

// Of variables that are scaled to have the variance 1: a direction in which they vary by less than this part of their
// greatest variance holds only rounding, or what floats cannot tell from it.
template <class T> constexpr T ONLY_ROUNDING = 1000 * std::numeric_limits<T>::epsilon();

// What whiten() returns when floats cannot tell, or have no room for the variances: the method begins anew,
// in_doubles(). No caller of the library sees it.
constexpr int NEEDS_DOUBLES = 1;

// Replaces the covariance by a whitening matrix: observations times it have independent variables of variance 1. It is
// upper triangular. Constants, and variables that follow from others, get slightly larger variances before;
// `dimensions` is the number of the others. The mean tells constants from floats so near 0 that their squares are 0.
// Returns a ZebSSStatus.
template <class T> int whiten(std::int64_t p, const T* mean, T* covariance, std::int64_t& dimensions);

// How many variables don't follow from others.
template <class T> std::int64_t rank(std::int64_t p, const T* covariance);

// Replaces a matrix by its inverse. Only elements r + c p with r <= c are read and written. Returns a ZebSSStatus.
template <class T> int invert(std::int64_t p, T* matrix);

// The lengths of all observations, less a centre, times a matrix. What is infinite or no number lies infinitely far
// away. Returns a ZebSSStatus.
template <class T, class Transform>
int distances(const Observations<T>& x, const T* centre, const Transform& transform, const ThreadServices* services,
              T* result) {
    using i64 = std::int64_t;
    constexpr i64 BLOCK = 240;  // whole vectors, but no power of 2: columns would share places in the cache
    const i64 p = x.p, blocks = (x.n + BLOCK - 1) / BLOCK;
    const i64 threads = x.n * p < 10000 ? 1 : wex::thread_count(services, blocks);
    const wex::Scratch<T> rooms(threads, 2 * BLOCK * p);
    if (!rooms) return ZEB_SS_NO_MEMORY;
    const Eigen::Map<const Matrix<T>, 0, Eigen::Stride<Eigen::Dynamic, Eigen::Dynamic>> observations(x.x, x.n, p,
                                                                                                     {x.apart, x.next});
    const Eigen::Map<const Column<T>> middle(centre, p);

    return for_each_product(services, blocks, threads, [&](i64 block, i64 worker) {
        const i64 first = block * BLOCK, count = std::min(BLOCK, x.n - first);
        T* const room = &rooms[worker * 2 * BLOCK * p];
        MatrixView<T> differences(room, count, p), products(room + BLOCK * p, count, p);
        differences = observations.middleRows(first, count).rowwise() - middle.transpose();
        products.noalias() = differences * transform;
        ColumnView<T>(result + first, count) = products.rowwise().squaredNorm();
        for (i64 i = first; i < first + count; ++i)
            result[i] = result[i] >= 0 ? std::sqrt(result[i]) : std::numeric_limits<T>::infinity();
    });
}

}  // namespace ss
