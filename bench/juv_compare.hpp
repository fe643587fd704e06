// Benchmarks of vector mathematics: a function's entries on 1,000 elements in cache beside a yardstick, the same
// computation as a plain loop. A benchmark file is a list of COMPARE lines.
#pragma once
#include <benchmark/benchmark.h>
#include <wex/juv.h>

#include <random>
#include <string>
#include <vector>

namespace bench {

constexpr int N = 1000;

struct Range {
    double low, high;
};

template <class T> std::vector<T> arguments(Range range, int seed) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> draw(range.low, range.high);
    std::vector<T> x(N);
    for (T& element : x) {
        if constexpr (std::is_floating_point_v<T>)
            element = T(draw(random));
        else
            element = T(draw(random), draw(random));  // complex
    }
    return x;
}

template <class T> using Unary = void(std::int32_t, const T*, T*);
template <class T> using Binary = void(std::int32_t, const T*, const T*, T*);

template <class T> void add(const std::string& name, Unary<T>* f, Range range, int n = N) {
    benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
        std::vector<T> a = arguments<T>(range, 1), r(N);
        for (auto _ : state) {
            f(n, a.data(), r.data());
            benchmark::ClobberMemory();
        }
        state.SetItemsProcessed(state.iterations() * n);
    });
}
template <class T> void add(const std::string& name, Binary<T>* f, Range range, int n = N) {
    benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
        std::vector<T> a = arguments<T>(range, 1), b = arguments<T>(range, 2), r(N);
        for (auto _ : state) {
            f(n, a.data(), b.data(), r.data());
            benchmark::ClobberMemory();
        }
        state.SetItemsProcessed(state.iterations() * n);
    });
}

// The yardstick: f in a plain loop.
template <class T, class F> [[gnu::noinline]] void loop(std::int32_t n, const T* a, T* r) {
    for (int i = 0; i < n; ++i) r[i] = F()(a[i]);
}
template <class T, class F> [[gnu::noinline]] void loop(std::int32_t n, const T* a, const T* b, T* r) {
    for (int i = 0; i < n; ++i) r[i] = F()(a[i], b[i]);
}

struct Register {
    template <class F> Register(F f) { f(); }
};

}  // namespace bench

// The three accuracies of function NAME in both precisions, each beside the lambda that follows the range.
#define COMPARE(SHAPE, NAME, LOW, HIGH, ...)                          \
    static const bench::Register NAME##_##SHAPE([] {                  \
        using F = decltype(__VA_ARGS__);                              \
        bench::Range range{LOW, HIGH};                                \
        bench::SHAPE<double>* d = bench::loop<double, F>;             \
        bench::SHAPE<float>* s = bench::loop<float, F>;               \
        bench::add<double>("d" #NAME "/HA", _juvd##NAME, range);      \
        bench::add<double>("d" #NAME "/LA", _juvd##NAME##_50, range); \
        bench::add<double>("d" #NAME "/EP", _juvd##NAME##_26, range); \
        bench::add<double>("d" #NAME "/loop", d, range);              \
        bench::add<float>("s" #NAME "/HA", _juvs##NAME, range);       \
        bench::add<float>("s" #NAME "/LA", _juvs##NAME##_21, range);  \
        bench::add<float>("s" #NAME "/EP", _juvs##NAME##_11, range);  \
        bench::add<float>("s" #NAME "/loop", s, range);               \
    });
