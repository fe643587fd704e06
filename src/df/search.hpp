// Finding the cell of a site: the number of sites of the partition that are not above it, except that the last one
// still belongs to the last cell.
#pragma once
#include <algorithm>

#include "df/views.hpp"

namespace df {

constexpr std::int32_t ALL_CELLS_FINAL = 1000;  // what a search callback returns when nothing is left to do
constexpr int SEARCH_BLOCK = 256;               // sites that are searched side by side

template <class T> struct Search {
    std::int64_t nx = 0;
    const T* x = nullptr;
    bool uniform = false;            // an evenly spaced partition: x holds its ends, and a formula finds the cells
    T cells_per_length = 0;          // of such a partition
    std::int64_t not_a_number = nx;  // the cell of a site that is none
    DFSearchCallback callback = nullptr;
    void* callback_parameters = nullptr;

    // Takes the most likely cell, cut to an integer. It makes no search quicker, but a site that is no number gets it.
    void expect(T cell) { not_a_number = cell < T(nx) ? std::int64_t(std::max(cell, T(0))) : nx; }
    // Writes the cells of n sites. `final` has room for n flags if there is a callback, which gets `aux` as well and
    // whose status is returned.
    std::int32_t operator()(std::int64_t n, const T* sites, std::int64_t* cells, std::int32_t* final,
                            void* aux = nullptr) const;
    // The same without asking a callback.
    void find(std::int64_t n, const T* sites, std::int64_t* cells) const;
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
    // Without sites there need be no array, of which the ends of evenly spaced ones would be read.
    Sites(const T* sites, bool uniform, std::int64_t n) : sites(sites), step(0), uniform(uniform && n > 0) {
        if (uniform && n > 1) step = (sites[1] - sites[0]) / T(n - 1);
    }
    T operator[](std::int64_t i) const { return uniform ? std::fma(T(i), step, sites[0]) : sites[i]; }
    // `count` sites from number `first` on. There is room for a multiple of eight.
    void copy(std::int64_t first, std::int64_t count, T* to) const;
    // The same, the caller's own if they are listed, else written to `room`.
    const T* take(std::int64_t first, std::int64_t count, T* room) const {
        if (!uniform) return sites + first;
        copy(first, count, room);
        return room;
    }
};

}  // namespace df
