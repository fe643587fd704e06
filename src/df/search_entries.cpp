// The exported searches: one that chooses its method by the task, and each method on its own.
#include "common/scratch.hpp"
#include "df/search.hpp"
#include "df/threads.hpp"

namespace df {
namespace {

void store(const std::int64_t* cells, std::int64_t n, std::int64_t* out) { std::copy_n(cells, n, out); }
void store(const std::int64_t* cells, std::int64_t n, std::int32_t* out) {
    for (std::int64_t i = 0; i < n; ++i) out[i] = std::int32_t(cells[i]);
}

template <class T, class Cell>
std::int32_t search_blocks(const Search<T>& search, std::int64_t n, const Sites<T>& sites, Cell* cells,
                           const ThreadServices* services) {
    return run_blocks(services, n, SEARCH_BLOCK, 4096, [&](std::int64_t first, std::int64_t count) {
        T room[SEARCH_BLOCK];
        std::int64_t found[SEARCH_BLOCK];
        Search<T> own = search;
        own(count, sites.block(first, count, room), found, nullptr);
        store(found, count, cells + first);
        return DF_OK;
    });
}

// The caller's own search gets 128 sites at a time, and at last what is left, though it be none.
template <class T, class Cell>
std::int32_t search_by_user(Search<T>& search, std::int64_t n, const Sites<T>& sites, Cell* cells) {
    constexpr std::int64_t BLOCK = 128;
    T room[BLOCK];
    std::int64_t found[BLOCK];
    std::int32_t final[BLOCK];
    for (std::int64_t first = 0;; first += BLOCK) {
        const std::int64_t count = std::min(BLOCK, n - first);
        const std::int32_t status = search(count, sites.block(first, count, room), found, final);
        if (status < 0) return status;
        store(found, count, cells + first);
        if (count < BLOCK) return status;
    }
}

template <class T>
std::int32_t search_task(const DFTask* task, std::int64_t n, const T* site_array, std::int64_t site_hint,
                         const T* data_hint, void* cells, DFSearchCallback callback, void* callback_parameters,
                         const ThreadServices* services) {
    if (!task) return DF_NULL_TASK;
    n = std::max<std::int64_t>(n, 0);
    Search<T> search;
    if (DFStatus status = choose_search(*task, site_hint, data_hint, callback, callback_parameters, search))
        return status;
    const Sites<T> sites(site_array, site_hint, n);
    auto run = [&](auto* cells) -> std::int32_t {
        return callback ? search_by_user(search, n, sites, cells) : search_blocks(search, n, sites, cells, services);
    };
    return task->wide_integers ? run(static_cast<std::int64_t*>(cells)) : run(static_cast<std::int32_t*>(cells));
}

// One method by itself. 64-bit cells are found in place, 32-bit ones beside: a callback always writes 64 bits.
template <class T>
std::int32_t find(Search<T>& search, std::int64_t n, const T* sites, std::int64_t* cells, std::int32_t* final) {
    return search(n, sites, cells, final);
}
template <class T>
std::int32_t find(Search<T>& search, std::int64_t n, const T* sites, std::int32_t* cells, std::int32_t* final) {
    if (search.callback) {
        const wex::Scratch<std::int64_t> found(n);
        if (!found) return DF_NO_MEMORY;
        const std::int32_t status = search(n, sites, found.data(), final);
        if (status >= 0) store(found.data(), n, cells);
        return status;
    }
    for (std::int64_t first = 0; first < n; first += SEARCH_BLOCK) {
        std::int64_t found[SEARCH_BLOCK];
        const std::int64_t count = std::min<std::int64_t>(SEARCH_BLOCK, n - first);
        search(count, sites + first, found, final);
        store(found, count, cells + first);
    }
    return DF_OK;
}

// The methods by which the forms are named. Quasi-uniform and hybrid searches are like any other.
enum class Form { any, uniform, sorted, peak, user, uniform_user };

// The common arguments of all forms. A sorted search keeps its position in `state`, an integer of type State.
template <class State, class T, class Cell>
std::int32_t search_form(Form form, std::int64_t nx, const T* x, std::int64_t n, const T* sites, void* state,
                         T parameter, Cell* cells, DFSearchCallback callback, void* callback_parameters,
                         void* callback_aux, std::int32_t* final) {
    Search<T> search{.method = SearchMethod::halving, .nx = nx, .x = x};
    if (form == Form::uniform || form == Form::uniform_user) {
        search.method = SearchMethod::uniform;
        search.cells_per_length = parameter;
    }
    if (form == Form::user || form == Form::uniform_user) {
        search.callback = callback;
        search.callback_parameters = callback_parameters;
        search.callback_aux = callback_aux;
    }
    if (form == Form::peak) search.expect(parameter);
    n = std::max<std::int64_t>(n, 0);
    if (form != Form::sorted) return find(search, n, sites, cells, final);

    State& position = *static_cast<State*>(state);
    search.method = SearchMethod::sorted;
    search.position = position;
    find(search, n, sites, cells, final);
    position = State(search.position);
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

#define DF_FORM(t, T, NAME, FORM, SUFFIX, CELLS, ...)                                                              \
    std::int32_t wex_df_kernel_##t##DF##NAME##Search1D##SUFFIX(                                                    \
        std::int64_t nx, const T* x, std::int64_t nsite, const T* sites, void* state, T parameter, void*, void*,   \
        const void*, CELLS* cells, [[maybe_unused]] std::uint8_t flags, DFSearchCallback search_cb,                \
        void* search_params, void* search_aux, std::int32_t* final) {                                              \
        auto run = [&]<class State>(State, auto* cells) {                                                          \
            return df::search_form<State>(df::Form::FORM, nx, x, nsite, sites, state, parameter, cells, search_cb, \
                                          search_params, search_aux, final);                                       \
        };                                                                                                         \
        __VA_ARGS__                                                                                                \
    }
// The first form takes the width of its cells from the flags, and always a state of 64 bits.
#define DF_FORMS(t, T, NAME, FORM)                                                             \
    DF_FORM(t, T, NAME, FORM, , void,                                                          \
            return (flags & 3) == 2 ? run(std::int64_t(), static_cast<std::int32_t*>(cells))   \
                                    : run(std::int64_t(), static_cast<std::int64_t*>(cells));) \
    DF_FORM(t, T, NAME, FORM, 32, std::int32_t, return run(std::int32_t(), cells);)            \
    DF_FORM(t, T, NAME, FORM, 64, std::int64_t, return run(std::int64_t(), cells);)            \
    DF_FORM(t, T, NAME, FORM, 64Pack, std::int64_t, return run(std::int64_t(), cells);)
#define DF_METHOD(NAME, FORM) DF_FORMS(d, double, NAME, FORM) DF_FORMS(s, float, NAME, FORM)
DF_METHOD(Uniform, uniform)
DF_METHOD(QuasiUniform, any)
DF_METHOD(Sorted, sorted)
DF_METHOD(Peak, peak)
DF_METHOD(Hybrid, any)
DF_METHOD(UserDef, user)
DF_METHOD(UniUserDef, uniform_user)
