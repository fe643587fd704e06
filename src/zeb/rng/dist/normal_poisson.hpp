// Poisson numbers made of normal ones: nearly right, and fast.
#pragma once
#include <cstdint>

struct StreamState;

namespace zeb {

std::int32_t poisson_by_normal(StreamState* stream, std::int32_t n, std::int32_t* r, double mean);

}  // namespace zeb
