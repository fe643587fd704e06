// Integration of a task's functions between pairs of limits, block by block. The caller's callbacks may take over the
// parts of an interval left of the partition, inside it or right of it.
#include "common/scratch.hpp"
#include "df/search.hpp"
#include "df/spline.hpp"
#include "df/threads.hpp"

namespace df {
namespace {

constexpr int BLOCK = 128;  // pairs of limits

struct Callback {
    DFIntegrateCallback function;
    void* parameters;
};

// One end of an interval.
template <class T> struct Limit {
    T value;
    std::int64_t cell;
};

template <class T> struct Request {
    const DFTask& task;
    const Spline<T> spline;
    const Search<T> left_search, right_search;
    const Sites<T> left_limits, right_limits;
    const Callback below, inside, above;
    const std::int64_t function_stride, pair_stride;  // in the results
    T* const results;

    bool has_callbacks() const { return below.function || inside.function || above.function; }
    std::int32_t block(std::int64_t first, std::int64_t count) const;

  private:
    std::int32_t find_cells(Search<T> search, std::int32_t which, std::int64_t count, const T* limits,
                            std::int64_t* cells) const;
    T integral(std::int64_t f, Limit<T> low, Limit<T> high) const {
        return spline.integral(f, low.value, spline.piece(low.value, low.cell), high.value,
                               spline.piece(high.value, high.cell));
    }
    std::int32_t integrate_parts(Limit<T> low, Limit<T> high, T sign, T* values, T* r) const;
};

template <class T>
std::int32_t Request<T>::find_cells(Search<T> search, std::int32_t which, std::int64_t count, const T* limits,
                                    std::int64_t* cells) const {
    std::int32_t final[BLOCK];
    search.callback_aux = &which;
    return search(count, limits, cells, final);
}

// Adds up the parts of one interval for all functions; `values` has room for what a callback returns. Returns the
// status of the last callback.
template <class T>
std::int32_t Request<T>::integrate_parts(Limit<T> low, Limit<T> high, T sign, T* values, T* r) const {
    const T first = spline.x.first(), last = spline.x.last();
    const std::int64_t nx = spline.x.sites;
    std::int32_t status = DF_OK;
    for (std::int64_t f = 0; f < task.ny; ++f) r[f * function_stride] = 0;

    // The part from `from` to `to`. A callback learns the cells of the whole interval's limits.
    auto add = [&](Callback callback, Limit<T> from, Limit<T> to, std::int64_t from_cell, std::int64_t to_cell) {
        if (status < 0) return;
        if (callback.function) {
            const std::int64_t one = 1;
            status = callback.function(&one, &from_cell, &from.value, &to_cell, &to.value, values, callback.parameters,
                                       nullptr);
        }
        for (std::int64_t f = 0; f < task.ny; ++f) {
            r[f * function_stride] += callback.function ? values[f] : integral(f, from, to);
        }
    };
    if (low.cell <= 0) add(below, low, {std::min(high.value, first), 0}, low.cell, low.cell);
    if (high.cell >= nx) {
        // A left-end step function goes on with the value of its last cell here, without callbacks with its last value.
        const std::int64_t cell = spline.kind == SplineClass::step_left ? nx - 1 : nx;
        add(above, {std::max(low.value, last), cell}, {high.value, cell}, high.cell, high.cell);
    }
    if (low.cell < nx && high.cell > 0) {
        add(inside, {std::max(low.value, first), std::max<std::int64_t>(low.cell, 1)},
            {std::min(high.value, last), std::min(high.cell, nx - 1)}, low.cell, high.cell);
    }
    for (std::int64_t f = 0; f < task.ny; ++f) r[f * function_stride] *= sign;
    return status;
}

template <class T> std::int32_t Request<T>::block(std::int64_t first, std::int64_t count) const {
    T left_room[BLOCK], right_room[BLOCK];
    std::int64_t left_cell[BLOCK], right_cell[BLOCK];
    const T* left = left_limits.block(first, count, left_room);
    const T* right = right_limits.block(first, count, right_room);
    std::int32_t status = find_cells(left_search, 0, count, left, left_cell);
    if (status < 0) return status;
    status = find_cells(right_search, 1, count, right, right_cell);
    if (status < 0) return status;

    const wex::Scratch<T> values(has_callbacks() ? task.ny : 0);
    if (!values) return DF_NO_MEMORY;
    std::fill_n(values.data(), has_callbacks() ? task.ny : 0, T(0));
    status = DF_OK;
    for (std::int64_t i = 0; i < count; ++i) {
        Limit<T> low{left[i], left_cell[i]}, high{right[i], right_cell[i]};
        const bool ascending = high.value >= low.value;
        if (!ascending) std::swap(low, high);
        const T sign = ascending ? 1 : -1;
        T* r = results + (first + i) * pair_stride;
        if (has_callbacks()) {
            status = integrate_parts(low, high, sign, values.data(), r);
            if (status < 0) return status;
        } else {
            for (std::int64_t f = 0; f < task.ny; ++f) r[f * function_stride] = sign * integral(f, low, high);
        }
    }
    return status;
}

template <class T>
std::int32_t integrate(const DFTask* task, std::int64_t n, const T* left, std::int64_t left_hint, const T* right,
                       std::int64_t right_hint, const T* left_data, const T* right_data, T* results,
                       std::int64_t result_hint, Callback below, Callback above, Callback inside,
                       DFSearchCallback search_callback, void* search_parameters, const ThreadServices* services) {
    if (!task) return DF_NULL_TASK;
    n = std::max<std::int64_t>(n, 0);
    const bool all_callbacks = below.function && inside.function && above.function;
    SplineClass kind;
    if (DFStatus status = classify(*task, all_callbacks, kind)) return status;
    if (kind == SplineClass::lookup) return DF_BAD_TYPE;
    Search<T> left_search, right_search;
    if (DFStatus status = choose_search(*task, left_hint, left_data, search_callback, search_parameters, left_search)) {
        return status;
    }
    if (DFStatus status =
            choose_search(*task, right_hint, right_data, search_callback, search_parameters, right_search)) {
        return status;
    }
    const bool by_limits = result_hint == DF_NO_HINT || result_hint == DF_BY_LIMITS;
    if (!by_limits && result_hint != DF_BY_FUNCTION && result_hint != DF_VALUES_APART) return DF_BAD_INTEGRAL_HINT;
    const Spline<T> spline(*task, kind);
    if (!all_callbacks) {
        if (DFStatus status = spline.check()) return status;
    }

    const Request<T> request{
        *task, spline, left_search, right_search,      Sites<T>(left, left_hint, n), Sites<T>(right, right_hint, n),
        below, inside, above,       by_limits ? 1 : n, by_limits ? task->ny : 1,     results};
    return run_blocks(services, n, BLOCK, 4096,
                      [&](std::int64_t first, std::int64_t count) { return request.block(first, count); });
}

}  // namespace
}  // namespace df

#define DF_INTEGRATE(t, T)                                                                                          \
    std::int32_t wex_df_kernel_##t##DFIntegrate1D(                                                                  \
        DFTask* task, std::int64_t, std::int64_t nlim, const T* llim, std::int64_t llimhint, const T* rlim,         \
        std::int64_t rlimhint, const T* ldatahint, const T* rdatahint, T* r, std::int64_t rhint,                    \
        DFIntegrateCallback le_cb, void* le_params, DFIntegrateCallback re_cb, void* re_params,                     \
        DFIntegrateCallback i_cb, void* i_params, DFSearchCallback search_cb, void* search_params,                  \
        const ThreadServices* services) {                                                                           \
        return df::integrate<T>(task, nlim, llim, llimhint, rlim, rlimhint, ldatahint, rdatahint, r, rhint,         \
                                {le_cb, le_params}, {re_cb, re_params}, {i_cb, i_params}, search_cb, search_params, \
                                services);                                                                          \
    }
DF_INTEGRATE(d, double)
DF_INTEGRATE(s, float)
