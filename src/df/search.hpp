// Finding the cell of a site: the number of sites of the partition that are not above it, except that the last one
// still belongs to the last cell. Seven methods; all but the uniform ones are different beginnings of the same exact
// search.
#pragma once
#include "df/buckets.hpp"
#include "df/views.hpp"

namespace df {

enum class SearchMethod { uniform, quasi_uniform, sorted, peak, hybrid, user, uniform_user, none };

constexpr std::int32_t ALL_CELLS_FINAL = 1000;  // what a search callback returns when nothing is left to do
constexpr int SEARCH_BLOCK = 256;               // sites that a callback gets at a time, at most

template <class T> struct Search {
    SearchMethod method;
    std::int64_t nx;
    const T* x;
    T parameter;  // cells or buckets per unit of length, or the most likely cell
    const DFSearchBucket* buckets = nullptr;
    std::int64_t bucket_count = 0;
    DFSearchCallback callback = nullptr;
    void* callback_parameters = nullptr;
    void* callback_aux = nullptr;

    // Writes the cells of n sites. `final` has room for n flags if the caller searches himself. Returns his status.
    std::int32_t operator()(std::int64_t n, const T* sites, std::int64_t* cells, std::int32_t* final) const;

  private:
    std::int32_t user_cells(std::int64_t n, const T* sites, std::int64_t* cells, std::int32_t* final) const;
};

// The method for a task's partition and what the caller knows of the sites, ready to search; or the status of a bad
// hint.
template <class T>
DFStatus choose_search(const DFTask& task, std::int64_t site_hint, const T* data_hint, DFSearchCallback callback,
                       void* callback_parameters, Search<T>& search);

// The sites of a request: an array, or evenly spaced between its first and its last one.
template <class T> class Sites {
    const T* sites;
    T step;
    bool uniform;

  public:
    Sites(const T* sites, std::int64_t hint, std::int64_t n) : sites(sites), step(0), uniform(hint & DF_UNIFORM_SITES) {
        if (uniform && n > 1) step = (sites[1] - sites[0]) / T(n - 1);
    }
    // `count` sites from number `first` on, written into `room` unless the caller has them already.
    const T* block(std::int64_t first, std::int64_t count, T* room) const {
        if (!uniform) return sites + first;
        for (std::int64_t i = 0; i < count; ++i) room[i] = std::fma(T(first + i), step, sites[0]);
        return room;
    }
};

}  // namespace df
