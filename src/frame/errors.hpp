// How a kernel reports an element that has no ordinary result.
#pragma once
#include <cstdint>

namespace juv {

enum class Status : std::int32_t { ok, domain, singularity, overflow, underflow };

// Whether somebody hears of each failing element, by the callback or by messages. If nobody does, all that stays is
// what `remember` takes from the last one: the thread's status and errno.
bool is_heard();
void remember(Status status);

// Reports element `index` of arrays of numbers (float, double or a complex of these). `a` and `b` are the arguments,
// `r` and `r2` the results; `b` and `r2` are null for a function that has one. The kernel has stored its own result
// before; afterwards the element holds what the user's callback made of it.
template <class A, class R>
void report(Status status, std::int32_t index, const A* a, const A* b, R* r, R* r2, const char* name);

}  // namespace juv
