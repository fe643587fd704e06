// The exported searches: one that chooses its method by the task, and each method on its own.
#include "common/scratch.hpp"
#include "common/threads.hpp"
#include "df/search.hpp"

namespace df {
namespace {

void store(const std::int64_t* found, std::int64_t first, std::int64_t count, Integers cells) {
    for (std::int64_t i = 0; i < count; ++i) cells.set(first + i, found[i]);
}

// The caller's own search gets 128 sites at a time, and at last what is left, though it be none.
template <class T>
std::int32_t search_by_user(Search<T>& search, std::int64_t n, const Sites<T>& sites, Integers cells) {
    constexpr std::int64_t BLOCK = 128;
    for (std::int64_t first = 0;; first += BLOCK) {
        T room[BLOCK];
        std::int64_t found[BLOCK];
        std::int32_t final[BLOCK];
        const std::int64_t count = std::min(BLOCK, n - first);
        const std::int32_t status = search(count, sites.take(first, count, room), found, final);
        if (status < 0) return status;
        store(found, first, count, cells);
        if (count < BLOCK) return status;
    }
}

template <class T>
std::int32_t search_task(const DFTask* task, std::int64_t n, const T* site_array, std::int64_t site_hint,
                         const T* data_hint, void* cell_array, DFSearchCallback callback, void* callback_parameters,
                         const ThreadServices* services) {
    if (!task) return DF_NULL_TASK;
    n = std::max<std::int64_t>(n, 0);
    Search<T> search;
    if (DFStatus status = choose_search(*task, site_hint, data_hint, callback, callback_parameters, search))
        return status;
    const Sites<T> sites(site_array, site_hint == DF_UNIFORM_SITES, n);  // here no other hint may stand beside it
    const Integers cells(cell_array, task->wide_integers);
    if (callback) return search_by_user(search, n, sites, cells);
    return wex::run_blocks(services, n, SEARCH_BLOCK, [&](std::int64_t first, std::int64_t count) {
        T room[SEARCH_BLOCK];
        std::int64_t found[SEARCH_BLOCK];
        search.find(count, sites.take(first, count, room), found);
        store(found, first, count, cells);
        return DF_OK;
    });
}

// The methods by which the forms are named. Quasi-uniform and hybrid searches are like any other.
enum class Form { any, uniform, sorted, peak, user, uniform_user };

// The common arguments of all forms.
template <class T>
std::int32_t search_form(Form form, std::int64_t nx, const T* x, std::int64_t n, const T* sites, Integers state,
                         T parameter, Integers cells, DFSearchCallback callback, void* callback_parameters,
                         void* callback_aux, std::int32_t* final) {
    Search<T> search{.nx = nx, .x = x};
    if (form == Form::uniform || form == Form::uniform_user) {
        search.method = SearchMethod::uniform;
        search.cells_per_length = parameter;
    }
    if (form == Form::peak) search.expect(parameter);
    n = std::max<std::int64_t>(n, 0);

    if (form == Form::user || form == Form::uniform_user) {  // the callback gets all sites at once
        search.callback = callback;
        search.callback_parameters = callback_parameters;
        search.callback_aux = callback_aux;
        const wex::Scratch<std::int64_t> found(n);
        if (!found) return DF_NO_MEMORY;
        const std::int32_t status = search(n, sites, found.data(), final);
        if (status >= 0) store(found.data(), 0, n, cells);
        return status;
    }

    std::int64_t position = form == Form::sorted ? state[0] : 0;
    for (std::int64_t first = 0; first < n; first += SEARCH_BLOCK) {
        std::int64_t found[SEARCH_BLOCK];
        const std::int64_t count = std::min<std::int64_t>(SEARCH_BLOCK, n - first);
        if (form == Form::sorted)
            position = search.find_from(position, count, sites + first, found);
        else
            search.find(count, sites + first, found);
        store(found, first, count, cells);
    }
    if (form == Form::sorted) state.set(0, position);
    return DF_OK;
}

}  // namespace
}  // namespace df

std::int32_t wex_df_kernel_dDFSearch1D(DFTask* task, std::int64_t, std::int64_t nsite, const double* sites,
                                       std::int64_t sitehint, const double* datahint, void* cells,
                                       DFSearchCallback search_cb, void* search_params,
                                       const ThreadServices* services) {
    return df::search_task(task, nsite, sites, sitehint, datahint, cells, search_cb, search_params, services);
}
std::int32_t wex_df_kernel_sDFSearch1D(DFTask* task, std::int64_t, std::int64_t nsite, const float* sites,
                                       std::int64_t sitehint, const float* datahint, void* cells,
                                       DFSearchCallback search_cb, void* search_params,
                                       const ThreadServices* services) {
    return df::search_task(task, nsite, sites, sitehint, datahint, cells, search_cb, search_params, services);
}

#define DF_FORM(t, T, NAME, FORM, SUFFIX, CELLS, wide_state, wide_cells)                                         \
    std::int32_t wex_df_kernel_##t##DF##NAME##Search1D##SUFFIX(                                                  \
        std::int64_t nx, const T* x, std::int64_t nsite, const T* sites, void* state, T parameter, void*, void*, \
        const void*, CELLS* cells, [[maybe_unused]] std::uint8_t flags, DFSearchCallback search_cb,              \
        void* search_params, void* search_aux, std::int32_t* final) {                                            \
        return df::search_form(df::Form::FORM, nx, x, nsite, sites, df::Integers(state, wide_state), parameter,  \
                               df::Integers(cells, wide_cells), search_cb, search_params, search_aux, final);    \
    }
#define DF_FORMS(t, T, NAME, FORM)                            \
    DF_FORM(t, T, NAME, FORM, , void, true, (flags & 3) != 2) \
    DF_FORM(t, T, NAME, FORM, 32, std::int32_t, false, false) \
    DF_FORM(t, T, NAME, FORM, 64, std::int64_t, true, true)   \
    DF_FORM(t, T, NAME, FORM, 64Pack, std::int64_t, true, true)
#define DF_METHOD(NAME, FORM) DF_FORMS(d, double, NAME, FORM) DF_FORMS(s, float, NAME, FORM)
DF_METHOD(Uniform, uniform)
DF_METHOD(QuasiUniform, any)
DF_METHOD(Sorted, sorted)
DF_METHOD(Peak, peak)
DF_METHOD(Hybrid, any)
DF_METHOD(UserDef, user)
DF_METHOD(UniUserDef, uniform_user)
