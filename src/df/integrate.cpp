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
    std::int64_t cell, piece;
};

// The limits of a block's intervals on one side.
template <class T> struct Limits {
    T value[BLOCK];
    std::int64_t cell[BLOCK], piece[BLOCK];
    Limit<T> operator[](std::int64_t i) const { return {value[i], cell[i], piece[i]}; }
};

template <class T> struct Request {
    const Spline<T>& spline;
    const std::int64_t functions;
    const Search<T> left_search, right_search;
    const Sites<T> left_limits, right_limits;
    const Callback below, inside, above;
    const std::int64_t function_stride, pair_stride;  // in the results
    T* const results;

    bool has_callbacks() const { return below.function || inside.function || above.function; }
    std::int32_t block(std::int64_t first, std::int64_t count) const;

  private:
    std::int32_t find(Search<T> search, const Sites<T>& sites, std::int32_t which, std::int64_t first,
                      std::int64_t count, Limits<T>& limits) const;
    T integral(const typename Spline<T>::Pieces& pieces, const Limit<T>& low, const Limit<T>& high) const {
        return spline.integral(pieces, low.value, low.piece, high.value, high.piece);
    }
    void integrate_parts(Limit<T> low, Limit<T> high, T sign, T* values, T* r, std::int32_t& status) const;
};

// `which` tells a search callback whose limits it gets: 0 for the left, 1 for the right ones.
template <class T>
std::int32_t Request<T>::find(Search<T> search, const Sites<T>& sites, std::int32_t which, std::int64_t first,
                              std::int64_t count, Limits<T>& limits) const {
    std::int32_t final[BLOCK];
    search.callback_aux = &which;
    for (std::int64_t i = 0; i < count; ++i) limits.value[i] = sites[first + i];
    const std::int32_t status = search(count, limits.value, limits.cell, final);
    std::copy_n(limits.cell, count, limits.piece);
    return status < 0 ? status : spline.find_pieces(count, limits.value, limits.piece);
}

// Integrates all functions from `low` to `high`, part by part. `values` has room for what a callback returns, `status`
// becomes that of the last callback.
template <class T>
void Request<T>::integrate_parts(Limit<T> low, Limit<T> high, T sign, T* values, T* r, std::int32_t& status) const {
    const T first = spline.x.first(), last = spline.x.last();
    const std::int64_t last_piece = spline.piece(last, spline.x.sites);
    for (std::int64_t f = 0; f < functions; ++f) r[f * function_stride] = 0;

    auto add = [&](Callback callback, Limit<T> from, Limit<T> to) {
        if (status < 0) return;
        if (callback.function) {
            const std::int64_t one = 1;
            status = callback.function(&one, &from.cell, &from.value, &to.cell, &to.value, values, callback.parameters,
                                       nullptr);
        }
        for (std::int64_t f = 0; f < functions; ++f) {
            r[f * function_stride] += sign * (callback.function ? values[f] : integral(spline.pieces(f), from, to));
        }
    };
    // A callback learns the cells of the whole interval's limits.
    if (low.value < first) add(below, low, {std::min(high.value, first), low.cell, 0});
    if (high.value > last) {
        // A left-end step function goes on with the value of its last cell here, without callbacks with its last value.
        const std::int64_t piece = last_piece - (spline.kind == SplineClass::step_left);
        add(above, {std::max(low.value, last), high.cell, piece}, {high.value, high.cell, piece});
    }
    if (high.value < first || low.value > last) return;
    if (low.value < first) low = {first, low.cell, 0};
    if (high.value > last) high = {last, high.cell, last_piece};
    add(inside, low, high);
}

template <class T> std::int32_t Request<T>::block(std::int64_t first, std::int64_t count) const {
    Limits<T> left, right;
    std::int32_t status = find(left_search, left_limits, 0, first, count, left);
    if (status < 0) return status;
    status = find(right_search, right_limits, 1, first, count, right);
    if (status < 0) return status;

    struct Interval {
        Limit<T> low, high;
        T sign;  // -1 when the limits are reversed
    };
    auto interval = [&](std::int64_t i) {
        return right.value[i] >= left.value[i] ? Interval{left[i], right[i], 1} : Interval{right[i], left[i], -1};
    };
    T* r = results + first * pair_stride;
    if (!has_callbacks()) {
        for (std::int64_t f = 0; f < functions; ++f) {
            const auto pieces = spline.pieces(f);
            for (std::int64_t i = 0; i < count; ++i) {
                const auto [low, high, sign] = interval(i);
                r[f * function_stride + i * pair_stride] = sign * integral(pieces, low, high);
            }
        }
        return DF_OK;
    }
    const wex::Scratch<T> values(functions);
    if (!values) return DF_NO_MEMORY;
    std::fill_n(values.data(), functions, T(0));
    status = DF_OK;
    for (std::int64_t i = 0; i < count && status >= 0; ++i) {
        const auto [low, high, sign] = interval(i);
        integrate_parts(low, high, sign, values.data(), r + i * pair_stride, status);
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

    const Request<T> request{.spline = spline,
                             .functions = task->ny,
                             .left_search = left_search,
                             .right_search = right_search,
                             .left_limits = Sites<T>(left, left_hint & DF_UNIFORM_SITES, n),
                             .right_limits = Sites<T>(right, right_hint & DF_UNIFORM_SITES, n),
                             .below = below,
                             .inside = inside,
                             .above = above,
                             .function_stride = by_limits ? 1 : n,
                             .pair_stride = by_limits ? task->ny : 1,
                             .results = results};
    return run_blocks(services, n, BLOCK,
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
