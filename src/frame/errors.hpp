// How a kernel reports an element that has no ordinary result.
#pragma once
#include <cstdint>

namespace juv {

enum class Status : std::int32_t { ok, domain, singularity, overflow, underflow };

// Reports element `index` of arrays of numbers (float, double or a complex of these). `a` and `b` are the arguments,
// `r` and `r2` the results; a function with one argument or one result passes it twice. The kernel has stored its own
// result before; afterwards the element holds what the user's callback made of it.
template <class A, class R>
void error_handler(Status status, std::int32_t index, const A* a, const A* b, R* r, R* r2, const char* name);

}  // namespace juv
