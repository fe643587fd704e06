// Data-fitting entries by number type, and threads to lend them.
#pragma once
#include <gtest/gtest.h>
#include <wex/df.h>

#include <atomic>
#include <thread>
#include <vector>

template <class T> struct Entries;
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

// Four real threads that take items as they come.
inline const ThreadServices THREADS = [] {
    auto run = [](std::int64_t count, std::int64_t threads, void* context, ThreadBodyFn* body) {
        std::atomic<std::int64_t> next = 0;
        std::vector<std::jthread> workers;
        for (std::int64_t worker = 0; worker < threads; ++worker) {
            workers.emplace_back([&, worker] {
                for (std::int64_t i; (i = next++) < count;) body(i, worker, threads, context);
            });
        }
    };
    return ThreadServices{run, run, nullptr, nullptr, [] { return std::int64_t(4); }};
}();

// A task that releases itself.
struct Task {
    DFTask* task = nullptr;
    ~Task() { wex_df_kernel_DeleteTask(&task); }
    operator DFTask*() const { return task; }
};

template <class T> std::vector<T> to(const std::vector<double>& values) { return {values.begin(), values.end()}; }
