// Interpolation: values and derivatives of a task's functions at any sites, block by block. The caller's callbacks may
// take the place of the spline left of the partition, inside it or right of it.
#include <numeric>

#include "common/scratch.hpp"
#include "df/search.hpp"
#include "df/spline.hpp"
#include "df/threads.hpp"

namespace df {
namespace {

constexpr int BLOCK = SEARCH_BLOCK;  // sites

// Where the results go: the distances in the array from one function, site and derivative to the next.
struct Layout {
    std::int64_t function, site, derivative;
};
DFStatus layout_of(std::int64_t hint, std::int64_t functions, std::int64_t sites, std::int64_t derivatives,
                   Layout& layout) {
    switch (hint) {
        case DF_NO_HINT:
        case DF_VALUES_APART:
        case DF_BY_FUNCTION_SITE_DERIVATIVE:
            layout = {sites * derivatives, derivatives, 1};
            return DF_OK;
        case DF_BY_FUNCTION_DERIVATIVE_SITE:
            layout = {sites * derivatives, 1, sites};
            return DF_OK;
        case DF_BY_SITE_FUNCTION_DERIVATIVE:
            layout = {derivatives, functions * derivatives, 1};
            return DF_OK;
        case DF_BY_SITE_DERIVATIVE_FUNCTION:
            layout = {1, functions * derivatives, functions};
            return DF_OK;
        default:
            return DF_BAD_RESULT_HINT;
    }
}

struct Callback {
    DFInterpCallback function;
    void* parameters;
};

template <class T> struct Request {
    const Spline<T>& spline;
    const Search<T> search;
    const Sites<T> sites;
    const Callback left, inside, right;
    const std::int64_t functions, derivatives;
    const std::int64_t* const orders;  // of the derivatives
    const Layout layout;
    T* const results;
    const Integers cells;  // the caller's
    const bool uses_cells, returns_cells;

    bool has_callbacks() const { return left.function || inside.function || right.function; }
    std::int32_t block(std::int64_t first, std::int64_t count) const;

  private:
    // Sites of a block that are treated alike. `place` is a site's number in the whole request.
    struct Group {
        std::int64_t count = 0;
        T site[BLOCK];
        std::int64_t cell[BLOCK], piece[BLOCK], place[BLOCK];
        void add(T s, std::int64_t p) { site[count] = s, place[count++] = p; }
    };

    std::int32_t find_cells(Group& group) const;
    std::int32_t evaluate(Group& group, Callback callback) const;
    DFStatus evaluate_spline(const Group& group) const;
    std::int32_t call_back(const Group& group, Callback callback) const;
    T* result(std::int64_t function, std::int64_t derivative) const {
        return results + function * layout.function + derivative * layout.derivative;
    }
};

// Derivative m of the polynomial c[0] + c[1] t + ... with this number of coefficients.
template <class T, class Order, class Derivative> T derivative(const T* c, Order order, Derivative m, T t) {
    auto coefficient = [&](std::int64_t i) {
        T product = c[i];
        for (std::int64_t j = i; j > i - m; --j) product *= T(j);
        return product;
    };
    if (m >= order) return 0;
    T sum = coefficient(order - 1);
    for (std::int64_t i = order - 2; i >= m; --i) sum = std::fma(sum, t, coefficient(i));
    return sum;
}

template <class T> std::int32_t Request<T>::find_cells(Group& group) const {
    if (uses_cells) {
        for (std::int64_t i = 0; i < group.count; ++i) group.cell[i] = cells[group.place[i]];
        return DF_OK;
    }
    std::int32_t final[BLOCK];
    Search<T> own = search;
    return own(group.count, group.site, group.cell, final);
}

template <class T> DFStatus Request<T>::evaluate_spline(const Group& group) const {
    if (spline.kind == SplineClass::lookup) {
        if (derivatives != 1) return DF_BAD_LOOKUP_ORDERS;
        if (orders[0] != 0) return DF_LOOKUP_WITHOUT_VALUE;
    }
    T distance[BLOCK];
    for (std::int64_t i = 0; i < group.count; ++i) distance[i] = group.site[i] - spline.x[group.piece[i]];
    for (std::int64_t f = 0; f < functions; ++f) {
        const auto pieces = spline.pieces(f);
        for (std::int64_t k = 0; k < derivatives; ++k) {
            T* r = result(f, k);
            with_constant_order(spline.order, [&](auto order) {
                auto fill = [&](auto m) {
                    for (std::int64_t i = 0; i < group.count; ++i) {
                        r[group.place[i] * layout.site] = derivative(pieces[group.piece[i]], order, m, distance[i]);
                    }
                };
                if (orders[k] == 0)
                    fill(std::integral_constant<std::int64_t, 0>());  // the value, which nearly all want
                else
                    fill(orders[k]);
            });
        }
    }
    return DF_OK;
}

// The caller's values, brought from the order in which he writes them to their places.
template <class T> std::int32_t Request<T>::call_back(const Group& group, Callback callback) const {
    const wex::Scratch<T> values(functions * group.count * derivatives);
    if (!values) return DF_NO_MEMORY;
    std::int64_t count = group.count;
    const std::int32_t status =
        callback.function(&count, group.piece, group.site, values.data(), callback.parameters, nullptr);
    const T* value = values.data();
    for (std::int64_t f = 0; f < functions; ++f) {
        for (std::int64_t i = 0; i < group.count; ++i) {
            for (std::int64_t k = 0; k < derivatives; ++k) result(f, k)[group.place[i] * layout.site] = *value++;
        }
    }
    return status;
}

template <class T> std::int32_t Request<T>::evaluate(Group& group, Callback callback) const {
    if (returns_cells) {
        for (std::int64_t i = 0; i < group.count; ++i) cells.set(group.place[i], group.cell[i]);
    }
    if (DFStatus status = spline.find_pieces(group.count, group.site, group.cell, group.piece)) return status;
    return callback.function ? call_back(group, callback) : evaluate_spline(group);
}

// Computes `count` sites from number `first` on. Returns the status of the last callback.
template <class T> std::int32_t Request<T>::block(std::int64_t first, std::int64_t count) const {
    Group all;
    all.count = count;
    sites.take(first, count, all.site);
    std::iota(all.place, all.place + count, first);
    if (!has_callbacks()) {
        const std::int32_t status = find_cells(all);
        return status < 0 ? status : evaluate(all, {});
    }

    // Outside the partition the cells are known without a search.
    Group before, within, beyond;
    for (std::int64_t i = 0; i < count; ++i) {
        const T s = all.site[i];
        (s < spline.x.first() ? before : s <= spline.x.last() ? within : beyond).add(s, all.place[i]);
    }
    std::fill_n(before.cell, before.count, 0);
    std::fill_n(beyond.cell, beyond.count, spline.x.sites);
    std::int32_t status = DF_OK;
    if (before.count > 0) status = evaluate(before, left);
    if (status >= 0 && within.count > 0) {
        status = find_cells(within);
        if (status >= 0) status = evaluate(within, inside);
    }
    if (status >= 0 && beyond.count > 0) status = evaluate(beyond, right);
    return status;
}

// Writes the orders of the derivatives that the caller wants, those whose flag is set, or that of the value when none
// is. Returns their number.
std::int64_t wanted_orders(std::int64_t flag_count, Integers flags, std::int64_t* orders) {
    std::int64_t count = 0;
    for (std::int64_t m = 0; m < flag_count; ++m) {
        if (flags[m]) orders[count++] = m;
    }
    if (count == 0) orders[count++] = 0;
    return count;
}

template <class T>
std::int32_t interpolate(const DFTask* task, std::int64_t type, std::int64_t n, const T* site_array,
                         std::int64_t site_hint, std::int64_t ndorder, const void* dorder, const T* data_hint,
                         T* results, std::int64_t result_hint, void* cells, Callback left, Callback right,
                         Callback inside, DFSearchCallback search_callback, void* search_parameters,
                         const ThreadServices* services) {
    if (!task) return DF_NULL_TASK;
    n = std::max<std::int64_t>(n, 0);
    const bool all_callbacks = left.function && inside.function && right.function;
    SplineClass kind;
    if (DFStatus status = classify(*task, all_callbacks, kind)) return status;
    Search<T> search;
    if (type != DF_USE_CELLS) {
        if (DFStatus status = choose_search(*task, site_hint, data_hint, search_callback, search_parameters, search)) {
            return status;
        }
    }
    const wex::Scratch<std::int64_t> orders(std::max<std::int64_t>(ndorder, 1));
    if (!orders) return DF_NO_MEMORY;
    const std::int64_t derivatives = wanted_orders(ndorder, Integers(dorder, task->wide_integers), orders.data());
    const std::int64_t functions = std::max<std::int64_t>(task->ny, 1);
    Layout layout;
    if (DFStatus status = layout_of(result_hint, functions, n, derivatives, layout)) return status;
    const Spline<T> spline(*task, kind);
    if (!all_callbacks) {
        if (DFStatus status = spline.check()) return status;
    }

    const Request<T> request{.spline = spline,
                             .search = search,
                             .sites = Sites<T>(site_array, site_hint & DF_UNIFORM_SITES, n),
                             .left = left,
                             .inside = inside,
                             .right = right,
                             .functions = functions,
                             .derivatives = derivatives,
                             .orders = orders.data(),
                             .layout = layout,
                             .results = results,
                             .cells = Integers(cells, task->wide_integers),
                             .uses_cells = type == DF_USE_CELLS,
                             .returns_cells = cells && (type & DF_RETURN_CELLS)};
    if (n == 0) return request.block(0, 0);  // what is wrong beside the sites is still told
    return run_blocks(services, n, BLOCK,
                      [&](std::int64_t first, std::int64_t count) { return request.block(first, count); });
}

}  // namespace
}  // namespace df

#define DF_INTERPOLATE(t, T)                                                                                          \
    std::int32_t wex_df_kernel_##t##DFInterpolate1D(                                                                  \
        DFTask* task, std::int64_t type, std::int64_t, std::int64_t nsite, const T* sites, std::int64_t sitehint,     \
        std::int64_t ndorder, const void* dorder, const T* datahint, T* r, std::int64_t rhint, void* cells,           \
        DFInterpCallback le_cb, void* le_params, DFInterpCallback re_cb, void* re_params, DFInterpCallback i_cb,      \
        void* i_params, DFSearchCallback search_cb, void* search_params, const ThreadServices* services) {            \
        return df::interpolate<T>(task, type, nsite, sites, sitehint, ndorder, dorder, datahint, r, rhint, cells,     \
                                  {le_cb, le_params}, {re_cb, re_params}, {i_cb, i_params}, search_cb, search_params, \
                                  services);                                                                          \
    }
DF_INTERPOLATE(d, double)
DF_INTERPOLATE(s, float)
