#include "df/search.hpp"

namespace df {
namespace {

// Halves the partition for up to SEARCH_BLOCK sites side by side. Every site takes the same steps, so that the compiler
// makes vectors of them. Index is as wide as T if it can be; Count is a constant for a single site, without vectors.
template <class Index, class T, class Count>
void find_by_halving(const Search<T>& search, Count n, const T* sites, std::int64_t* cells) {
    const T* x = search.x;
    const Index nx = Index(search.nx);
    Index below[SEARCH_BLOCK];  // x[below[i]] is not above site i, unless that lies left of the partition
    for (Index i = 0; i < n; ++i) below[i] = 0;
    for (Index width = nx; width > 1; width -= width / 2) {
        const Index half = width / 2;
        for (Index i = 0; i < n; ++i) below[i] += x[below[i] + half] <= sites[i] ? half : 0;
    }
    const T first = x[0], last = x[nx - 1];
    const Index not_a_number = Index(search.not_a_number);
    for (Index i = 0; i < n; ++i) {
        const Index outside = sites[i] > last ? nx : sites[i] == last ? nx - 1 : sites[i] < first ? 0 : not_a_number;
        cells[i] = sites[i] >= first && sites[i] < last ? below[i] + 1 : outside;
    }
}

// By rounding the formula can be one cell off beside the inner sites.
template <class T>
void find_by_formula(const T* x, std::int64_t nx, T cells_per_length, std::int64_t n, const T* sites,
                     std::int64_t* cells) {
    const T first = x[0], last = x[1], most = T(nx - 1);
    for (std::int64_t i = 0; i < n; ++i) {
        const T before = (sites[i] - first) * cells_per_length, within = before < most ? before : most;
        const std::int64_t cell = std::min(std::int64_t(within > 0 ? within : 0) + 1, nx);
        cells[i] = sites[i] == last ? nx - 1 : sites[i] >= first ? cell : 0;
    }
}

// Walks from the cell of one site to that of the next, and returns the last one.
template <class T>
std::int64_t walk(const T* x, std::int64_t nx, std::int64_t cell, std::int64_t n, const T* sites, std::int64_t* cells) {
    for (std::int64_t i = 0; i < n; ++i) {
        if (sites[i] == x[nx - 1]) {
            cells[i] = nx - 1;
            continue;
        }
        while (cell < nx && !(x[cell] > sites[i])) ++cell;
        cells[i] = cell;
    }
    return cell;
}

// Walks if the sites ascend, as the caller said, and lie so close together that this is quicker than halving. Else
// returns false, also when a site is no number.
template <class T> bool find_by_walking(const Search<T>& search, std::int64_t n, const T* sites, std::int64_t* cells) {
    const T *x = search.x, low = sites[0], high = sites[n - 1];
    const std::int64_t nx = search.nx, most = 4 * n;  // steps
    // A guess, right for a partition that is about even, saves the search for the first site.
    if (!((high - low) / (x[nx - 1] - x[0]) * T(nx) < T(most))) return false;
    bool ascending = true;
    for (std::int64_t i = 1; i < n; ++i) ascending &= sites[i - 1] <= sites[i];
    if (!ascending) return false;
    const std::int64_t cell = std::upper_bound(x, x + nx, low) - x;
    if (cell + most < nx && x[cell + most] < high) return false;
    walk(x, nx, cell, n, sites, cells);
    return true;
}

}  // namespace

template <class T>
std::int64_t Search<T>::find_from(std::int64_t cell, std::int64_t n, const T* sites, std::int64_t* cells) const {
    cell = std::clamp<std::int64_t>(cell, 0, nx);
    if (n > 0 && sites[0] != x[nx - 1]) cell = std::upper_bound(x + cell, x + nx, sites[0]) - x;
    return walk(x, nx, cell, n, sites, cells);
}

template <class T> void Search<T>::find(std::int64_t n, const T* sites, std::int64_t* cells) const {
    using Narrow = std::conditional_t<sizeof(T) == 4, std::int32_t, std::int64_t>;
    if (method == SearchMethod::uniform) return find_by_formula(x, nx, cells_per_length, n, sites, cells);
    if (n == 1) return find_by_halving<std::int64_t>(*this, std::integral_constant<int, 1>(), sites, cells);
    for (; n > 0; n -= SEARCH_BLOCK, sites += SEARCH_BLOCK, cells += SEARCH_BLOCK) {
        const int count = int(std::min<std::int64_t>(n, SEARCH_BLOCK));
        if (method == SearchMethod::ascending && find_by_walking(*this, count, sites, cells)) continue;
        if (nx <= INT32_MAX)
            find_by_halving<Narrow>(*this, count, sites, cells);
        else
            find_by_halving<std::int64_t>(*this, count, sites, cells);
    }
}

template <class T>
std::int32_t Search<T>::operator()(std::int64_t n, const T* sites, std::int64_t* cells, std::int32_t* final) const {
    if (!callback) {
        find(n, sites, cells);
        return DF_OK;
    }
    std::int64_t count = n;
    const std::int32_t status = callback(&count, sites, cells, final, callback_parameters, callback_aux);
    if (status < 0) return status;
    if (status == ALL_CELLS_FINAL) return DF_OK;
    for (std::int64_t first = 0; first < n; first += SEARCH_BLOCK) {
        std::int64_t found[SEARCH_BLOCK];
        const std::int64_t last = std::min(first + SEARCH_BLOCK, n);
        find(last - first, sites + first, found);
        for (std::int64_t i = first; i < last; ++i) {
            if (!final[i]) cells[i] = found[i - first];
        }
    }
    return status;
}

template <class T>
DFStatus choose_search(const DFTask& task, std::int64_t site_hint, const T* data_hint, DFSearchCallback callback,
                       void* callback_parameters, Search<T>& search) {
    const T* x = static_cast<const T*>(task.x);
    search = {.nx = task.nx, .x = x, .callback = callback, .callback_parameters = callback_parameters};
    if (task.xhint == DF_UNIFORM_PARTITION) {
        search.method = SearchMethod::uniform;
        search.cells_per_length = T(task.nx - 1) / (x[1] - x[0]);
        return DF_OK;
    }
    if (callback || task.xhint == DF_QUASI_UNIFORM_PARTITION) return DF_OK;
    if (site_hint == DF_SORTED_SITES) {
        search.method = SearchMethod::ascending;
        return DF_OK;
    }
    if (!data_hint || data_hint[1] == 0) return DF_OK;
    if (data_hint[1] != 1 || !(data_hint[4] >= 0 && data_hint[4] <= T(task.nx))) return DF_BAD_PEAK;
    search.expect(data_hint[4]);
    return DF_OK;
}

template <class T> void Sites<T>::copy(std::int64_t first, std::int64_t count, T* to) const {
    for (std::int64_t i = 0; i < count; ++i) to[i] = (*this)[first + i];
}

#define DF_INSTANTIATE(T)      \
    template struct Search<T>; \
    template class Sites<T>;   \
    template DFStatus choose_search(const DFTask&, std::int64_t, const T*, DFSearchCallback, void*, Search<T>&);
DF_INSTANTIATE(double)
DF_INSTANTIATE(float)
#undef DF_INSTANTIATE

}  // namespace df
