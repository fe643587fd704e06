// Interpolation: values and derivatives of a task's functions at any sites, block by block. The caller's callbacks may
// take the place of the spline left of the partition, inside it or right of it.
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
    const DFTask& task;
    const Spline<T> spline;
    const Search<T> search;
    const Sites<T> sites;
    const Callback left, inside, right;
    const std::int64_t functions, derivatives;
    const std::int64_t* const orders;  // of the derivatives
    const Layout layout;
    T* const results;
    void* const cells;  // the caller's, or null
    const bool cells_given;

    bool has_callbacks() const { return left.function || inside.function || right.function; }
    T* result(std::int64_t function, std::int64_t site, std::int64_t derivative) const {
        return results + function * layout.function + site * layout.site + derivative * layout.derivative;
    }

    std::int32_t block(std::int64_t first, std::int64_t count) const;

  private:
    // Sites of a block with their pieces. `place[i]` is the place of site i in the whole request.
    struct Group {
        std::int64_t count = 0;
        T site[BLOCK];
        std::int64_t piece[BLOCK], place[BLOCK];
        void add(T s, std::int64_t p, std::int64_t i) {
            site[count] = s, piece[count] = p, place[count] = i;
            ++count;
        }
    };

    std::int32_t find_cells(std::int64_t first, std::int64_t count, const T* site, std::int64_t* cell) const;
    std::int32_t evaluate(const Group& group, Callback callback) const;
    DFStatus evaluate_spline(const Group& group) const;
    std::int32_t call_back(const Group& group, Callback callback) const;
    std::int64_t site_number(T site, std::int64_t cell) const;
};

// Derivative m of the polynomial of order K, or of `order` when K is 0, at distance t from its origin.
template <int K, class T> T derivative(const T* c, std::int64_t order, T t, std::int64_t m) {
    const std::int64_t highest = (K ? K : order) - 1;
    T sum = 0;
    if (m == 0) {  // the value, which nearly all want
        for (std::int64_t i = highest; i >= 0; --i) sum = std::fma(sum, t, c[i]);
        return sum;
    }
    for (std::int64_t i = highest; i >= m; --i) {
        T factor = c[i];
        for (std::int64_t j = i; j > i - m; --j) factor *= T(j);
        sum = std::fma(sum, t, factor);
    }
    return sum;
}

template <class T>
std::int32_t Request<T>::find_cells(std::int64_t first, std::int64_t count, const T* site, std::int64_t* cell) const {
    auto narrow = static_cast<std::int32_t*>(cells) + first;
    auto wide = static_cast<std::int64_t*>(cells) + first;
    if (cells_given) {
        for (std::int64_t i = 0; i < count; ++i) cell[i] = task.wide_integers ? wide[i] : narrow[i];
        return DF_OK;
    }
    std::int32_t final[BLOCK];
    Search<T> own = search;
    const std::int32_t status = own(count, site, cell, final);
    if (status < 0 || !cells) return status;
    for (std::int64_t i = 0; i < count; ++i) {
        if (task.wide_integers)
            wide[i] = cell[i];
        else
            narrow[i] = std::int32_t(cell[i]);
    }
    return status;
}

// The number of the site of the partition that this one is, or -1. On a uniform partition rounding is forgiven, but
// never as much as would join two sites.
template <class T> std::int64_t Request<T>::site_number(T site, std::int64_t cell) const {
    const auto& x = spline.x;
    const T tolerance = x.uniform ? std::min(sizeof(T) == 8 ? T(0x1p-40) : T(0x1p-12), x.width(0) / 4) : T(0);
    const std::int64_t left = std::clamp<std::int64_t>(cell - 1, 0, x.cells() - 1);
    for (std::int64_t i : {left, left + 1}) {
        if (std::abs(site - x[i]) <= tolerance) return i;
    }
    return site == x.last() ? x.cells() : -1;
}

template <class T> DFStatus Request<T>::evaluate_spline(const Group& group) const {
    if (spline.kind == SplineClass::lookup) {
        if (derivatives != 1) return DF_BAD_LOOKUP_ORDERS;
        if (orders[0] != 0) return DF_LOOKUP_WITHOUT_VALUE;
    }
    T distance[BLOCK];
    for (std::int64_t i = 0; i < group.count; ++i) distance[i] = group.site[i] - spline.origin(group.piece[i]);
    for (std::int64_t f = 0; f < functions; ++f) {
        const auto pieces = spline.pieces(f);
        for (std::int64_t k = 0; k < derivatives; ++k) {
            T* r = result(f, 0, k);
            auto fill = [&]<int K>(std::integral_constant<int, K>) {
                for (std::int64_t i = 0; i < group.count; ++i) {
                    r[group.place[i] * layout.site] =
                        derivative<K>(pieces[group.piece[i]], spline.order, distance[i], orders[k]);
                }
            };
            switch (spline.order) {
                case 1:
                    fill(std::integral_constant<int, 1>());
                    break;
                case 2:
                    fill(std::integral_constant<int, 2>());
                    break;
                case 3:
                    fill(std::integral_constant<int, 3>());
                    break;
                case 4:
                    fill(std::integral_constant<int, 4>());
                    break;
                default:
                    fill(std::integral_constant<int, 0>());
                    break;
            }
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
            for (std::int64_t k = 0; k < derivatives; ++k) *result(f, group.place[i], k) = *value++;
        }
    }
    return status;
}

template <class T> std::int32_t Request<T>::evaluate(const Group& group, Callback callback) const {
    return callback.function ? call_back(group, callback) : evaluate_spline(group);
}

// Computes `count` sites from number `first` on. Returns the status of the last group.
template <class T> std::int32_t Request<T>::block(std::int64_t first, std::int64_t count) const {
    T room[BLOCK];
    std::int64_t cell[BLOCK];
    const T* site = sites.block(first, count, room);
    if (std::int32_t status = find_cells(first, count, site, cell); status < 0) return status;

    Group groups[3];  // left of the partition, inside, right of it; without callbacks all sites are in one
    for (std::int64_t i = 0; i < count; ++i) {
        const std::int64_t piece =
            spline.kind == SplineClass::lookup ? site_number(site[i], cell[i]) : spline.piece(site[i], cell[i]);
        if (piece < 0) return DF_NOT_A_SITE;
        const int region = !has_callbacks() ? 1 : site[i] < spline.x.first() ? 0 : site[i] <= spline.x.last() ? 1 : 2;
        groups[region].add(site[i], piece, first + i);
    }
    const Callback callbacks[] = {left, inside, right};
    std::int32_t status = DF_OK;
    for (int region = 0; region < 3; ++region) {
        if (groups[region].count == 0) continue;
        status = evaluate(groups[region], callbacks[region]);
        if (status < 0) return status;
    }
    return status;
}

// The derivatives that the caller wants: those whose flag is set, or the value when none is. Returns their number, and
// their orders if there is room for them.
std::int64_t wanted_orders(const DFTask& task, std::int64_t flags, const void* flag, std::int64_t* orders) {
    std::int64_t count = 0;
    for (std::int64_t m = 0; m < flags; ++m) {
        const bool wanted =
            task.wide_integers ? static_cast<const std::int64_t*>(flag)[m] : static_cast<const std::int32_t*>(flag)[m];
        if (!wanted) continue;
        if (orders) orders[count] = m;
        ++count;
    }
    if (count == 0 && orders) orders[0] = 0;
    return std::max<std::int64_t>(count, 1);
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
    if (type == DF_USE_CELLS) {
        search.method = SearchMethod::none;
    } else if (DFStatus status =
                   choose_search(*task, site_hint, data_hint, search_callback, search_parameters, search)) {
        return status;
    }
    const std::int64_t functions = std::max<std::int64_t>(task->ny, 1);
    const std::int64_t derivatives = wanted_orders(*task, ndorder, dorder, nullptr);
    Layout layout;
    if (DFStatus status = layout_of(result_hint, functions, n, derivatives, layout)) return status;
    const Spline<T> spline(*task, kind);
    if (!all_callbacks) {
        if (DFStatus status = spline.check()) return status;
    }
    const wex::Scratch<std::int64_t> orders(derivatives);
    if (!orders) return DF_NO_MEMORY;
    wanted_orders(*task, ndorder, dorder, orders.data());

    const bool with_cells = type == DF_USE_CELLS || (type & DF_RETURN_CELLS);
    const Request<T> request{*task,
                             spline,
                             search,
                             Sites<T>(site_array, site_hint, n),
                             left,
                             inside,
                             right,
                             functions,
                             derivatives,
                             orders.data(),
                             layout,
                             results,
                             with_cells ? cells : nullptr,
                             type == DF_USE_CELLS};
    return run_blocks(services, n, BLOCK, 4097,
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
