// Linear splines: on each cell the value at its left site and the slope to the next one.
#include "common/threads.hpp"
#include "df/construct/construction.hpp"
#include "df/views.hpp"

namespace df {
namespace {

template <class T> void linear_cells(const Partition<T>& x, Values<T> y, T* c, std::int64_t first, std::int64_t last) {
    for (std::int64_t i = first; i < last; ++i) {
        c[2 * i] = y[i];
        c[2 * i + 1] = (y[i + 1] - y[i]) / x.width(i);
    }
}

template <class T> DFStatus linear(const DFTask* task, std::int64_t method, const ThreadServices* services) {
    const Requirements requirements{
        .least_sites = 2, .coefficients = 2, .only_method_zero = true, .end_conditions = false};
    if (DFStatus status = check(task, method, requirements)) return status;
    if (task->bc_type == DF_BC_PERIODIC) {
        if (DFStatus status = check_periodic_values<T>(*task)) return status;
    }

    constexpr std::int64_t CELLS = 1024, FUNCTIONS = 4, WORTH_THREADS = 5;  // of an item; items
    const Partition<T> x(*task);
    const std::int64_t chunks = (x.cells() + CELLS - 1) / CELLS, groups = (task->ny + FUNCTIONS - 1) / FUNCTIONS;
    const std::int64_t items = chunks * groups,
                       threads = items < WORTH_THREADS ? 1 : wex::thread_count(services, items);
    wex::for_each_item(services, items, threads, [&](std::int64_t item, std::int64_t) {
        const std::int64_t first_cell = item % chunks * CELLS, first_function = item / chunks * FUNCTIONS;
        const std::int64_t last_cell = std::min(first_cell + CELLS, x.cells());
        const std::int64_t last_function = std::min(first_function + FUNCTIONS, task->ny);
        for (std::int64_t f = first_function; f < last_function; ++f) {
            linear_cells(x, Values<T>(*task, f), coefficients<T>(*task, f), first_cell, last_cell);
        }
    });
    return DF_OK;
}

}  // namespace
}  // namespace df

DF_CONSTRUCTION(LinearSpline, df::linear)
