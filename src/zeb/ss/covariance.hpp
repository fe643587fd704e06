// Covariance matrices as measures of distance, for all methods that need them. Of a matrix of p rows only the elements
// r + c p with r <= c are read and written.
#pragma once
#include <cstdint>

#include "zeb/ss/task.hpp"

namespace ss {

// Makes the matrix, if it is singular, invertible by slightly larger variances, and inverts it. Returns a ZebSSStatus,
// like the next.
template <class T> int invert_covariance(std::int64_t p, T* matrix);

// The Mahalanobis distances of all observations from a centre, for the inverse of a covariance matrix.
template <class T>
int distances(const Observations<T>& x, const T* centre, const T* inverse, const ThreadServices* services, T* result);

}  // namespace ss
