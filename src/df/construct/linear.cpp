// Linear splines: on each cell the value at its left site and the slope to the next one.
#include "df/construct/construction.hpp"
#include "df/construct/value_rows.hpp"

namespace df {
namespace {

// `count` cells from number `first` on.
template <class T> void linear_cells(Partition<T> x, std::int64_t first, std::int64_t count, const T* y, T* c) {
    const auto write = [=](std::int64_t i) {
        c[2 * i] = y[i];
        c[2 * i + 1] = (y[i + 1] - y[i]) / x.width(first + i);
    };
    // The loop that becomes vectors begins with a line of the cache: vectors across two reach the memory later.
    constexpr std::uintptr_t LINE = 64, CELL = 2 * sizeof(T);
    std::int64_t i = 0;
    for (; i < count && reinterpret_cast<std::uintptr_t>(c + 2 * i) % LINE >= CELL; ++i) write(i);
    for (; i < count; ++i) write(i);
}

template <class T> DFStatus linear(const DFTask* task, std::int64_t method, const ThreadServices* services) {
    const Requirements requirements{
        .least_sites = 2, .coefficients = 2, .only_method_zero = true, .end_conditions = false};
    if (DFStatus status = check(task, method, requirements)) return status;
    if (task->bc_type == DF_BC_PERIODIC) {
        if (DFStatus status = check_periodic_values<T>(*task)) return status;
    }

    const Partition<T> x(*task);
    for_each_block<T>(*task, services, task->nx * task->ny / 4,
                      [&](std::int64_t f, std::int64_t cell, int count, const T* y) {
                          linear_cells(x, cell, count, y, coefficients<T>(*task, f) + 2 * cell);
                      });
    return DF_OK;
}

}  // namespace
}  // namespace df

DF_CONSTRUCTION(LinearSpline, df::linear)
