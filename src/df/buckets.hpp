// The index over a listed partition from which the hybrid search starts.
#pragma once
#include <algorithm>

#include "df/task.hpp"

namespace df {

// The bucket of a site at this distance from the first one, always one of 0 to count; not a number gives 0.
template <class T> std::int64_t bucket(T scale, T distance, std::int64_t count) {
    const T number = scale * distance;
    return number >= T(count) ? count : number > 0 ? std::int64_t(number) : 0;
}

// Rebuilds the task's buckets for its present partition.
void build_buckets(DFTask& task);

}  // namespace df
