// Search, interpolation and integration on cubic splines, one thread. The yardsticks do the same in plain loops with
// the standard library's binary search. Items are sites, pairs of limits, or values of many functions.
#include <benchmark/benchmark.h>
#include <wex/df.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <random>
#include <utility>
#include <vector>

namespace {

struct Case {
    std::int64_t partition = DF_NO_HINT, site_hint = DF_NO_HINT;
    bool ascending = false;  // sites of a call
    int cells = 1000, sites = 10000, functions = 1;
    double length = 2;     // of the integrals, in cells; 0 for random limits
    int per_call = 0;      // sites; 0 for all
    bool running = false;  // integrals: from the left end to ascending sites
    int missing = 0;       // integrals: every so many-th begins at what is not a number; 0 for none
};

struct Spline {
    const Case c;
    std::vector<double> x, y, coefficients, sites, ends, other_ends, result;
    std::vector<std::int64_t> cells;
    DFTask* task = nullptr;

    explicit Spline(const Case& c)
        : c(c),
          x(c.cells + 1),
          y(1),
          coefficients(std::size_t(c.cells) * 4 * c.functions, 1.5),
          sites(c.sites),
          result(std::size_t(c.sites) * c.functions),
          cells(c.sites) {
        const bool uniform = c.partition == DF_UNIFORM_PARTITION;
        std::mt19937 random(1);
        std::uniform_real_distribution<double> draw(0, c.cells);
        for (int i = 0; i <= c.cells; ++i) x[i] = uniform ? i : i + i * 7919LL % 11 * 0.05;
        for (double& a : sites) a = draw(random);
        ends = {x.front(), x.back()};
        const int step = per_call();
        for (int i = 0; c.ascending && i < c.sites; i += step) std::sort(&sites[i], &sites[i] + step);
        for (double site : sites) other_ends.push_back(c.length > 0 ? site + c.length : draw(random));
        if (c.running) other_ends = std::exchange(sites, std::vector<double>(c.sites, x.front()));
        for (int i = 0; c.missing && i < c.sites; i += c.missing) sites[i] = NAN;
        if (c.site_hint == DF_UNIFORM_SITES) std::copy(ends.begin(), ends.end(), sites.begin());
        wex_df_kernel_dNewTask1D(&task, c.cells + 1, uniform ? ends.data() : x.data(), c.partition, c.functions,
                                 y.data(), 0, 1);
        wex_df_kernel_dEditPPSpline1D(task, 4, 0, 0, nullptr, 0, nullptr, coefficients.data(), 0);
    }
    ~Spline() { wex_df_kernel_DeleteTask(&task); }

    int per_call() const { return c.per_call ? c.per_call : c.sites; }
    std::int64_t cell(double site) const { return std::upper_bound(x.begin() + 1, x.end() - 1, site) - x.begin() - 1; }
};

// f(spline, first, count) computes these sites.
void measure(benchmark::State& state, const Case& c, void (*f)(Spline&, int, int)) {
    Spline spline(c);
    const int step = spline.per_call();
    for (auto _ : state) {
        for (int first = 0; first < c.sites; first += step) f(spline, first, step);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * c.sites * c.functions);
}

void search(Spline& s, int first, int count) {
    wex_df_kernel_dDFSearch1D(s.task, 0, count, &s.sites[first], s.c.site_hint, nullptr, &s.cells[first], nullptr,
                              nullptr, nullptr);
}
void sorted_search(Spline& s, int first, int count) {
    std::int64_t position = 0;
    wex_df_kernel_dDFSortedSearch1D64(s.c.cells + 1, s.x.data(), count, &s.sites[first], &position, 0, nullptr, nullptr,
                                      nullptr, &s.cells[first], 0, nullptr, nullptr, nullptr, nullptr);
}
void interpolate(Spline& s, int first, int count) {
    wex_df_kernel_dDFInterpolate1D(s.task, 0, 0, count, &s.sites[first], s.c.site_hint, 0, nullptr, nullptr,
                                   &s.result[first], 0, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                   nullptr, nullptr, nullptr);
}
void integrate(Spline& s, int first, int count) {
    wex_df_kernel_dDFIntegrate1D(s.task, 0, count, &s.sites[first], 0, &s.other_ends[first], 0, nullptr, nullptr,
                                 &s.result[first], 0, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                 nullptr, nullptr);
}

void plain_search(Spline& s, int first, int count) {
    for (int i = first; i < first + count; ++i) s.cells[i] = s.cell(s.sites[i]) + 1;
}
void plain_values(Spline& s, int first, int count) {
    for (int i = first; i < first + count; ++i) s.cells[i] = s.cell(s.sites[i]);
    for (int f = 0; f < s.c.functions; ++f) {
        const double* all = &s.coefficients[std::size_t(f) * s.c.cells * 4];
        for (int i = first; i < first + count; ++i) {
            const double t = s.sites[i] - s.x[s.cells[i]], *c = &all[s.cells[i] * 4];
            s.result[std::size_t(f) * s.c.sites + i] = c[0] + t * (c[1] + t * (c[2] + t * c[3]));
        }
    }
}
// From running sums over the cells.
void plain_integrals(Spline& s, int first, int count) {
    std::vector<double> sums(s.c.cells + 1);
    auto integral = [&](std::int64_t cell, double t) {
        const double* c = &s.coefficients[cell * 4];
        return t * (c[0] + t * (c[1] / 2 + t * (c[2] / 3 + t * c[3] / 4)));
    };
    for (int i = 0; i < s.c.cells; ++i) sums[i + 1] = sums[i] + integral(i, s.x[i + 1] - s.x[i]);
    auto from_left = [&](double site) {
        const std::int64_t cell = s.cell(site);
        return sums[cell] + integral(cell, site - s.x[cell]);
    };
    for (int i = first; i < first + count; ++i) s.result[i] = from_left(s.other_ends[i]) - from_left(s.sites[i]);
}

constexpr Case UNEVEN, UNIFORM{.partition = DF_UNIFORM_PARTITION};
BENCHMARK_CAPTURE(measure, search / uniform, UNIFORM, search);
BENCHMARK_CAPTURE(measure, search / uneven, UNEVEN, search);
BENCHMARK_CAPTURE(measure, search / plain loop, UNEVEN, plain_search);
BENCHMARK_CAPTURE(measure, interpolate / uniform, UNIFORM, interpolate);
BENCHMARK_CAPTURE(measure, interpolate / uneven, UNEVEN, interpolate);
BENCHMARK_CAPTURE(measure, interpolate / plain loop, UNEVEN, plain_values);
BENCHMARK_CAPTURE(measure, integrate / uniform, UNIFORM, integrate);
BENCHMARK_CAPTURE(measure, integrate / uneven, UNEVEN, integrate);
BENCHMARK_CAPTURE(measure, integrate / plain loop, UNEVEN, plain_integrals);

constexpr Case SORTED{.site_hint = DF_SORTED_SITES, .ascending = true};
BENCHMARK_CAPTURE(measure, ascending sites, SORTED, search);
BENCHMARK_CAPTURE(measure, ascending sites / without a task, SORTED, sorted_search);
constexpr Case FEW_SORTED{.ascending = true, .cells = 10000000, .per_call = 100};
constexpr Case FEW_WITH_HINT{.site_hint = DF_SORTED_SITES, .ascending = true, .cells = 10000000, .per_call = 100};
BENCHMARK_CAPTURE(measure, 100 ascending sites on 10 ^ 7 cells / with hint, FEW_WITH_HINT, search);
BENCHMARK_CAPTURE(measure, 100 ascending sites on 10 ^ 7 cells / without, FEW_SORTED, search);
BENCHMARK_CAPTURE(measure, 100 ascending sites on 10 ^ 7 cells / without a task, FEW_SORTED, sorted_search);
BENCHMARK_CAPTURE(measure, 100 ascending sites on 10 ^ 7 cells / plain loop, FEW_SORTED, plain_search);

constexpr Case RANDOM_LIMITS{.cells = 100000, .length = 0};
BENCHMARK_CAPTURE(measure, random limits on 10 ^ 5 cells, RANDOM_LIMITS, integrate);
BENCHMARK_CAPTURE(measure, random limits on 10 ^ 5 cells / plain loop, RANDOM_LIMITS, plain_integrals);
constexpr Case MISSING_LIMITS{.cells = 100000, .missing = 10};
BENCHMARK_CAPTURE(measure, missing limits on 10 ^ 5 cells, MISSING_LIMITS, integrate);

constexpr Case RUNNING{.ascending = true, .running = true},
    FEW_RUNNING{.ascending = true, .per_call = 10, .running = true};
BENCHMARK_CAPTURE(measure, running integrals, RUNNING, integrate);
BENCHMARK_CAPTURE(measure, running integrals / plain loop, RUNNING, plain_integrals);
BENCHMARK_CAPTURE(measure, running integrals / ten a call, FEW_RUNNING, integrate);
BENCHMARK_CAPTURE(measure, running integrals / ten a call in a plain loop, FEW_RUNNING, plain_integrals);

constexpr Case GRID{.site_hint = DF_UNIFORM_SITES};
BENCHMARK_CAPTURE(measure, grid of sites, GRID, interpolate);

constexpr Case ONE_SITE{.per_call = 1};
BENCHMARK_CAPTURE(measure, one site a call / interpolate, ONE_SITE, interpolate);
BENCHMARK_CAPTURE(measure, one site a call / plain loop, ONE_SITE, plain_values);
BENCHMARK_CAPTURE(measure, one site a call / integrate, ONE_SITE, integrate);
BENCHMARK_CAPTURE(measure, one site a call / search, ONE_SITE, search);

constexpr Case MANY_FUNCTIONS{.functions = 1000};
BENCHMARK_CAPTURE(measure, 1000 functions, MANY_FUNCTIONS, interpolate);
BENCHMARK_CAPTURE(measure, 1000 functions / plain loop, MANY_FUNCTIONS, plain_values);

}  // namespace
