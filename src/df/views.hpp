// A task's data as a computation reads them, whatever way they are stored.
#pragma once
#include <algorithm>
#include <cmath>

#include "df/task.hpp"

namespace df {

// `count` of some evenly spaced numbers, from number `first` on, each rounded once; beyond 2^24 floats their places are
// rounded, too. Counting in 32 bits, which is enough for nearly all, becomes vectors on every machine.
template <class T> void space_evenly(T start, T step, std::int64_t first, int count, T* to) {
    const auto fill = [=](auto number) {
        for (int i = 0; i < count; ++i) to[i] = std::fma(T(number + i), step, start);
    };
    first <= INT32_MAX - count ? fill(int(first)) : fill(first);
}

// Evenly spaced sites are computed: a number that is so close to one, in the caller's units, means it.
template <class T> constexpr T SITE_ROUNDING = sizeof(T) == 8 ? T(0x1p-40) : T(0x1p-12);

// The sites: listed, or evenly spaced between two ends. Cell i lies between the sites i and i + 1.
template <class T> class Partition {
    const T* x;
    T step, inverse_step;

  public:
    std::int64_t sites;
    bool uniform;

    Partition(const T* x, std::int64_t sites, bool uniform)
        : x(x), step((x[1] - x[0]) / T(sites - 1)), inverse_step(1 / step), sites(sites), uniform(uniform) {}
    explicit Partition(const DFTask& task)
        : Partition(static_cast<const T*>(task.x), task.nx, uniform_partition(task)) {}

    std::int64_t cells() const { return sites - 1; }
    T first() const { return x[0]; }
    T last() const { return uniform ? x[1] : x[sites - 1]; }
    // Evenly spaced sites are rounded once, and the last one is the right end as given.
    T operator[](std::int64_t i) const { return !uniform ? x[i] : i < sites - 1 ? std::fma(T(i), step, x[0]) : x[1]; }
    T width(std::int64_t cell) const { return uniform ? step : x[cell + 1] - x[cell]; }
    T inverse_width(std::int64_t cell) const { return uniform ? inverse_step : 1 / (x[cell + 1] - x[cell]); }

    // `count` sites from number `first` on.
    void copy(std::int64_t first, int count, T* to) const {
        if (uniform) {
            space_evenly(x[0], step, first, count, to);
            if (first + count == sites) to[count - 1] = x[1];
        } else {
            std::copy_n(x + first, count, to);
        }
    }
    // The widths of `count` cells and their reciprocals, in loops that the compiler makes vectors of.
    void widths(std::int64_t cell, std::int64_t count, T* width, T* inverse) const {
        if (uniform) {
            for (std::int64_t i = 0; i < count; ++i) width[i] = step, inverse[i] = inverse_step;
        } else {
            for (std::int64_t i = 0; i < count; ++i) width[i] = x[cell + i + 1] - x[cell + i];
            for (std::int64_t i = 0; i < count; ++i) inverse[i] = 1 / width[i];
        }
    }
};

// The values of one function at the sites.
template <class T> struct Values {
    const T* first;
    std::int64_t stride;

    Values(const DFTask& task, std::int64_t function)
        : first(static_cast<const T*>(task.y[values_by_site(task) ? 0 : function]) +
                (values_by_site(task) ? function : 0)),
          stride(values_by_site(task) ? std::max<std::int64_t>(task.ny, 1) : 1) {}
    T operator[](std::int64_t i) const { return first[i * stride]; }
};

// The caller's own integers, of 32 or 64 bits.
class Integers {
    void* first;
    bool wide;

  public:
    Integers(const void* first, bool wide) : first(const_cast<void*>(first)), wide(wide) {}
    explicit operator bool() const { return first; }  // whether the caller gave any

    std::int64_t operator[](std::int64_t i) const {
        return wide ? static_cast<const std::int64_t*>(first)[i] : static_cast<const std::int32_t*>(first)[i];
    }
    void set(std::int64_t i, std::int64_t value) const {
        if (wide)
            static_cast<std::int64_t*>(first)[i] = value;
        else
            static_cast<std::int32_t*>(first)[i] = std::int32_t(value);
    }
    // The integers themselves from number i on if they have 64 bits, else null.
    std::int64_t* in_place(std::int64_t i) const { return wide ? static_cast<std::int64_t*>(first) + i : nullptr; }
};

template <class T> T* coefficients(const DFTask& task, std::int64_t function) {
    return static_cast<T*>(task.coefficients[function]);
}

}  // namespace df
