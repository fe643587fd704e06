// Integration of a task's functions between pairs of limits, block by block. Where the intervals have many pieces
// together, the integrals over whole pieces are summed up beforehand. The caller's callbacks may take over the parts of
// an interval left of the partition, inside it or right of it.
#include <cmath>
#include <cstdlib>

#include "common/scratch.hpp"
#include "df/blocks.hpp"
#include "df/range_sums.hpp"
#include "df/search.hpp"
#include "df/spline.hpp"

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
    void set(std::int64_t i, const Limit<T>& l) { value[i] = l.value, cell[i] = l.cell, piece[i] = l.piece; }
};

template <class T> struct Request {
    const Spline<T>& spline;
    const std::int64_t functions, pairs;
    const Search<T>&left_search, &right_search;
    const Sites<T> left_limits, right_limits;
    const Callback below, inside, above;
    const std::int64_t function_stride, pair_stride;  // in the results
    T* const results;

    bool has_callbacks() const { return below.function || inside.function || above.function; }
    std::int32_t run(const ThreadServices* services) const;

  private:
    // Functions from number `first` on, and the sums of their integrals over whole pieces, if `nodes` is not null.
    struct Batch {
        std::int64_t first, count;
        double* nodes;
    };
    std::int32_t find(std::int64_t first, std::int64_t count, Limits<T>& left, Limits<T>& right) const {
        const std::int32_t status = find(left_search, left_limits, 0, first, count, left);
        return status < 0 ? status : find(right_search, right_limits, 1, first, count, right);
    }
    std::int32_t find(const Search<T>& search, const Sites<T>& sites, std::int32_t which, std::int64_t first,
                      std::int64_t count, Limits<T>& limits) const;
    void integrate(const Batch& batch, std::int64_t function, std::int64_t n, const Limits<T>& left,
                   const Limits<T>& right, T* r, std::int64_t stride) const;
    void integrate_parts(const Batch& batch, Limit<T> low, Limit<T> high, T sign, T* values, T* r,
                         std::int32_t& status) const;
    std::int32_t block(const Batch& batch, std::int64_t first, std::int64_t count, const Limits<T>& left,
                       const Limits<T>& right) const;
    bool sums_pay(std::int64_t pieces) const;
    std::int64_t count_pieces(const Limits<T>& left, const Limits<T>& right) const;
    std::int64_t estimate_pieces() const;
    void sum_up(const Batch& batch, const ThreadServices* services) const;
    template <class IntegrateBatch>
    std::int32_t for_all_functions(const ThreadServices* services, bool with_sums,
                                   const IntegrateBatch& integrate_batch) const;
};

// `which` tells a search callback whose limits it gets: 0 for the left, 1 for the right ones.
template <class T>
std::int32_t Request<T>::find(const Search<T>& search, const Sites<T>& sites, std::int32_t which, std::int64_t first,
                              std::int64_t count, Limits<T>& limits) const {
    std::int32_t final[BLOCK];
    sites.copy(first, count, limits.value);
    const std::int32_t status = search(count, limits.value, limits.cell, final, &which);
    std::copy_n(limits.cell, count, limits.piece);
    return status < 0 ? status : spline.find_pieces(count, limits.value, limits.piece);
}

// Integrates one function over n intervals by its spline, also from right to left. The results are `stride` elements
// apart.
template <class T>
[[gnu::flatten]] void Request<T>::integrate(const Batch& batch, std::int64_t function, std::int64_t n,
                                            const Limits<T>& left, const Limits<T>& right, T* r,
                                            std::int64_t stride) const {
    const auto pieces = spline.pieces(function);
    with_constant_order(spline.order, [&](auto order) {
        auto fill = [&](const auto& whole_pieces) {
            for (std::int64_t i = 0; i < n; ++i) {
                const bool reversed = !(right.value[i] >= left.value[i]);
                const Limits<T>&low = reversed ? right : left, &high = reversed ? left : right;
                const T integral = spline.integral(pieces, order, low.value[i], low.piece[i], high.value[i],
                                                   high.piece[i], whole_pieces);
                r[i * stride] = reversed ? -integral : integral;
            }
        };
        if (!batch.nodes) {
            return fill(
                [&](std::int64_t first, std::int64_t last) { return spline.whole_pieces(pieces, order, first, last); });
        }
        const std::int64_t count = spline.last_piece();
        const RangeSums sums(batch.nodes + (function - batch.first) * RangeSums::nodes(count), count);
        std::int64_t begin = 0, end = 0;
        double sum = 0;
        fill([&](std::int64_t first, std::int64_t last) {
            // Running integrals often have the whole pieces of the one before.
            if (first != begin || last != end) sum = sums(begin = first, end = last);
            return sum;
        });
    });
}

// Integrates all functions from `low` to `high`, part by part. `values` has room for what a callback returns, `status`
// becomes that of the last callback.
template <class T>
void Request<T>::integrate_parts(const Batch& batch, Limit<T> low, Limit<T> high, T sign, T* values, T* r,
                                 std::int32_t& status) const {
    const T first = spline.x.first(), last = spline.x.last();
    // What is not a number may lie in none of the parts, whose sum would then be 0.
    const T nothing = std::isunordered(low.value, high.value) ? T(NAN) : T(0);
    for (std::int64_t f = 0; f < functions; ++f) r[f * function_stride] = nothing;

    auto add = [&](Callback callback, Limit<T> from, Limit<T> to) {
        if (status < 0) return;
        if (callback.function) {
            const std::int64_t one = 1;
            status = callback.function(&one, &from.cell, &from.value, &to.cell, &to.value, values, callback.parameters,
                                       nullptr);
        }
        Limits<T> left, right;
        left.set(0, from), right.set(0, to);
        for (std::int64_t f = 0; f < functions; ++f) {
            T value = values[f];
            if (!callback.function) integrate(batch, f, 1, left, right, &value, 1);
            r[f * function_stride] += sign * value;
        }
    };
    // A callback learns the cells of the whole interval's limits.
    if (low.value < first) add(below, low, {std::min(high.value, first), low.cell, 0});
    if (high.value > last) {
        high.cell = spline.x.sites;  // rounding may have put it inside
        // A left-end step function goes on with the value of its last cell here, without callbacks with its last value.
        const std::int64_t piece = spline.last_piece() - (spline.kind == SplineKind::step_left);
        add(above, {std::max(low.value, last), high.cell, piece}, {high.value, high.cell, piece});
    }
    if (high.value < first || low.value > last) return;
    if (low.value < first) low = {first, low.cell, 0};
    if (high.value > last) high = {last, high.cell, spline.last_piece()};
    add(inside, low, high);
}

template <class T>
std::int32_t Request<T>::block(const Batch& batch, std::int64_t first, std::int64_t count, const Limits<T>& left,
                               const Limits<T>& right) const {
    T* r = results + first * pair_stride;
    if (!has_callbacks()) {
        for (std::int64_t f = batch.first; f < batch.first + batch.count; ++f) {
            integrate(batch, f, count, left, right, r + f * function_stride, pair_stride);
        }
        return DF_OK;
    }
    const wex::Scratch<T> values(functions);
    if (!values) return DF_NO_MEMORY;
    std::fill_n(values.data(), functions, T(0));
    std::int32_t status = DF_OK;
    for (std::int64_t i = 0; i < count && status >= 0; ++i) {
        const bool reversed = !(right.value[i] >= left.value[i]);
        integrate_parts(batch, (reversed ? right : left)[i], (reversed ? left : right)[i], reversed ? -1 : 1,
                        values.data(), r + i * pair_stride, status);
    }
    return status;
}

// Whether summing up all pieces first takes less time than running through those of each interval, which are so many
// together. Finding a sum takes as long as running through 4 pieces.
template <class T> bool Request<T>::sums_pay(std::int64_t pieces) const {
    return pieces > 2 * spline.x.cells() + 4 * pairs;
}

// How many pieces, or cells, an interval goes through besides one: none if an end is not a number.
template <class T> std::int64_t pieces_between(T left, std::int64_t left_piece, T right, std::int64_t right_piece) {
    return std::isunordered(left, right) ? 0 : std::abs(right_piece - left_piece);
}

template <class T> std::int64_t Request<T>::count_pieces(const Limits<T>& left, const Limits<T>& right) const {
    std::int64_t pieces = 0;
    for (std::int64_t i = 0; i < pairs; ++i) {
        pieces += pieces_between(left.value[i], left.piece[i], right.value[i], right.piece[i]);
    }
    return pieces;
}

// The same before the limits are found: some of the intervals tell, until they are enough.
template <class T> std::int64_t Request<T>::estimate_pieces() const {
    constexpr std::int64_t STEP = 13;
    std::int64_t cells = 0;
    for (std::int64_t next = 0; next < pairs && !sums_pay(STEP * cells);) {
        T limits[2 * BLOCK];
        std::int64_t found[2 * BLOCK], count = 0;
        for (; next < pairs && count < 2 * BLOCK; next += STEP) {
            limits[count++] = left_limits[next], limits[count++] = right_limits[next];
        }
        left_search.find(count, limits, found);
        for (std::int64_t i = 0; i < count; i += 2)
            cells += pieces_between(limits[i], found[i], limits[i + 1], found[i + 1]);
    }
    return STEP * cells;
}

template <class T> void Request<T>::sum_up(const Batch& batch, const ThreadServices* services) const {
    const std::int64_t count = spline.last_piece();
    for (std::int64_t f = 0; f < batch.count; ++f) {
        double* const nodes = batch.nodes + f * RangeSums::nodes(count);
        double* const numbers = nodes + count;
        const auto pieces = spline.pieces(batch.first + f);
        with_constant_order(spline.order, [&](auto order) {
            numbers[0] = 0;  // no interval has a piece before the first one
            run_blocks(services, count - 1, 1024, count, [&](std::int64_t first, std::int64_t n) {
                spline.integrate_pieces(pieces, order, first + 1, n, numbers + first + 1);
                return DF_OK;
            });
        });
        RangeSums::add_up(nodes, count);
    }
}

// Calls integrate_batch(batch) for all functions, with sums of whole pieces or without.
template <class T>
template <class IntegrateBatch>
std::int32_t Request<T>::for_all_functions(const ThreadServices* services, bool with_sums,
                                           const IntegrateBatch& integrate_batch) const {
    const Batch all{0, functions, nullptr};
    if (!with_sums) return integrate_batch(all);
    // Callbacks compute all functions at once.
    constexpr std::int64_t MOST_NODES = 1 << 23;
    const std::int64_t size = RangeSums::nodes(spline.last_piece());
    const std::int64_t at_once =
        has_callbacks() ? functions : std::clamp<std::int64_t>(MOST_NODES / size, 1, functions);
    const wex::Scratch<double> nodes(at_once * size);
    if (!nodes) return integrate_batch(all);
    std::int32_t status = DF_OK;
    for (std::int64_t first = 0; first < functions && status >= 0; first += at_once) {
        const Batch batch{first, std::min(at_once, functions - first), nodes.data()};
        sum_up(batch, services);
        status = integrate_batch(batch);
    }
    return status;
}

template <class T> std::int32_t Request<T>::run(const ThreadServices* services) const {
    if (pairs == 0) return DF_OK;
    // Two intervals, or any on a few cells, cannot have as many pieces as that takes.
    const bool may_take_sums = sums_pay(pairs * spline.x.cells()) && functions > 0 && !inside.function;
    if (pairs <= BLOCK) {
        Limits<T> left, right;
        const std::int32_t status = find(0, pairs, left, right);
        if (status < 0) return status;
        return for_all_functions(services, may_take_sums && sums_pay(count_pieces(left, right)),
                                 [&](const Batch& batch) { return block(batch, 0, pairs, left, right); });
    }
    return for_all_functions(services, may_take_sums && sums_pay(estimate_pieces()), [&](const Batch& batch) {
        const bool calls_back = has_callbacks() || left_search.callback;
        const std::int64_t nanoseconds = calls_back ? callback_nanoseconds(pairs) : 8 * pairs * (1 + batch.count);
        return run_blocks(services, pairs, BLOCK, nanoseconds, [&](std::int64_t first, std::int64_t count) {
            Limits<T> left, right;
            const std::int32_t status = find(first, count, left, right);
            return status < 0 ? status : block(batch, first, count, left, right);
        });
    });
}

template <class T>
std::int32_t integrate(const DFTask* task, std::int64_t n, const T* left, std::int64_t left_hint, const T* right,
                       std::int64_t right_hint, const T* left_data, const T* right_data, T* results,
                       std::int64_t result_hint, Callback below, Callback above, Callback inside,
                       DFSearchCallback search_callback, void* search_parameters, const ThreadServices* services) {
    if (!task) return DF_NULL_TASK;
    n = std::max<std::int64_t>(n, 0);
    const bool all_callbacks = below.function && inside.function && above.function;
    SplineKind kind;
    if (DFStatus status = classify(*task, all_callbacks, kind)) return status;
    if (kind == SplineKind::lookup) return DF_BAD_TYPE;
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
                             .pairs = n,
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
    return request.run(services);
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
