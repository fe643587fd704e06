// Data-fitting entries by number type.
#pragma once
#include <gtest/gtest.h>
#include <wex/df.h>

#include <cstdint>
#include <vector>

#include "threads.hpp"

// Maps a number type to the library entries for it, so that a typed suite written once runs in
// double and in float. The template is only declared here, so a type without a specialization does
// not compile. Test data is written in doubles and converted by to(), and a Task holds the handle
// that the entries fill and work on.
template <class T> struct Entries;
// The letter t is pasted into the function names: d gives wex_df_kernel_dNewTask1D. Constructions
// share one pointer type, so a table of cases can mix them, while the creating entry stays auto
// because its arguments depend on T.
#define DF_ENTRIES(T, t)                                                                                \
    template <> struct Entries<T> {                                                                     \
        static constexpr auto new_task = wex_df_kernel_##t##NewTask1D;                                  \
        static constexpr auto edit_spline = wex_df_kernel_##t##EditPPSpline1D;                          \
        static constexpr auto edit_pointer = wex_df_kernel_##t##EditPtr;                                \
        using Construct = std::int32_t (*)(DFTask*, std::int64_t, std::int64_t, const ThreadServices*); \
        static constexpr Construct linear = wex_df_kernel_##t##DFLinearSpline1D;                        \
        static constexpr Construct default_cubic = wex_df_kernel_##t##DFDefaultCubicSpline1D;           \
        static constexpr Construct natural = wex_df_kernel_##t##DFNaturalCubicSpline1D;                 \
        static constexpr Construct akima = wex_df_kernel_##t##DFAkimaCubicSpline1D;                     \
        static constexpr Construct bessel = wex_df_kernel_##t##DFBesselCubicSpline1D;                   \
        static constexpr Construct hermite = wex_df_kernel_##t##DFHermiteCubicSpline1D;                 \
        static constexpr Construct hyman = wex_df_kernel_##t##DFHymanCubicSpline1D;                     \
        static constexpr Construct quadratic = wex_df_kernel_##t##DFQuadraticSpline1D;                  \
    };
DF_ENTRIES(double, d)
DF_ENTRIES(float, s)

// Typed suites run for both.
using Precisions = testing::Types<double, float>;

// A task that releases itself.
struct Task {
    DFTask* task = nullptr;
    // A null task is fine here: a failed creation leaves null, and so does an earlier delete.
    ~Task() { wex_df_kernel_DeleteTask(&task); }
    operator DFTask*() const { return task; }
};

// For float, values are rounded to the nearest float, so 0.1 is no longer the same number as in
// double.
template <class T> std::vector<T> to(const std::vector<double>& values) { return {values.begin(), values.end()}; }
