// Search, interpolation and integration on a cubic spline of 1,000 cells, one thread. The yardstick evaluates the same
// spline in a plain loop with the standard library's binary search. Items are sites.
#include <benchmark/benchmark.h>
#include <wex/df.h>

#include <algorithm>
#include <random>
#include <vector>

namespace {

constexpr int CELLS = 1000, SITES = 10000;

struct Spline {
    std::vector<double> x, y, c, sites, beyond, result;
    std::vector<std::int64_t> cells;
    double ends[2];
    DFTask* task = nullptr;

    explicit Spline(std::int64_t partition)
        : x(CELLS + 1), y(CELLS + 1), c(CELLS * 4), sites(SITES), result(SITES), cells(SITES) {
        const bool uniform = partition == DF_UNIFORM_PARTITION;
        std::mt19937 random(1);
        std::uniform_real_distribution<double> draw(0, CELLS);
        for (int i = 0; i <= CELLS; ++i) x[i] = uniform ? i : i + i * 7919 % 11 * 0.05;
        for (std::vector<double>* random_numbers : {&y, &c, &sites}) {
            for (double& a : *random_numbers) a = draw(random);
        }
        for (double site : sites) beyond.push_back(site + 2);
        ends[0] = x.front(), ends[1] = x.back();
        wex_df_kernel_dNewTask1D(&task, CELLS + 1, uniform ? ends : x.data(), partition, 1, y.data(), 0, 0);
        wex_df_kernel_dEditPPSpline1D(task, 4, 0, 0, nullptr, 0, nullptr, c.data(), 0);
    }
    ~Spline() { wex_df_kernel_DeleteTask(&task); }
};

// f(spline) computes all sites.
void measure(benchmark::State& state, std::int64_t partition, void (*f)(Spline&)) {
    Spline spline(partition);
    for (auto _ : state) {
        f(spline);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * SITES);
}

void search(Spline& s) {
    wex_df_kernel_dDFSearch1D(s.task, 0, SITES, s.sites.data(), 0, nullptr, s.cells.data(), nullptr, nullptr, nullptr);
}
void interpolate(Spline& s) {
    wex_df_kernel_dDFInterpolate1D(s.task, 0, 0, SITES, s.sites.data(), 0, 0, nullptr, nullptr, s.result.data(), 0,
                                   nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                   nullptr);
}
void integrate(Spline& s) {
    wex_df_kernel_dDFIntegrate1D(s.task, 0, SITES, s.sites.data(), 0, s.beyond.data(), 0, nullptr, nullptr,
                                 s.result.data(), 0, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                 nullptr, nullptr);
}
void plain_loop(Spline& s) {
    for (int i = 0; i < SITES; ++i) {
        const auto next = std::upper_bound(s.x.begin() + 1, s.x.end() - 1, s.sites[i]) - s.x.begin();
        const double t = s.sites[i] - s.x[next - 1], *c = &s.c[(next - 1) * 4];
        s.result[i] = c[0] + t * (c[1] + t * (c[2] + t * c[3]));
    }
}

constexpr std::int64_t UNIFORM = DF_UNIFORM_PARTITION, UNEVEN = DF_NO_HINT;
BENCHMARK_CAPTURE(measure, search / uniform, UNIFORM, search);
BENCHMARK_CAPTURE(measure, search / uneven, UNEVEN, search);
BENCHMARK_CAPTURE(measure, interpolate / uniform, UNIFORM, interpolate);
BENCHMARK_CAPTURE(measure, interpolate / uneven, UNEVEN, interpolate);
BENCHMARK_CAPTURE(measure, interpolate / plain loop, UNEVEN, plain_loop);
BENCHMARK_CAPTURE(measure, integrate / uniform, UNIFORM, integrate);
BENCHMARK_CAPTURE(measure, integrate / uneven, UNEVEN, integrate);

}  // namespace
