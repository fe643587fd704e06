// Where the search for a robust covariance starts: distances of the observations from their bulk, found without any
// covariance that outliers could drag.
#pragma once
#include "zeb/ss/task.hpp"

namespace ss {

// Distances of all observations. Returns a ZebSSStatus.
template <class T> int distances_from_bulk(const Observations<T>& x, const ThreadServices* services, T* result);

}  // namespace ss
