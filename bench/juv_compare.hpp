// Benchmarks of vector mathematics: a function's entries on 1,000 elements in cache beside a yardstick, the same
// computation as a plain loop. A benchmark file is a list of COMPARE lines.
#pragma once
#include <benchmark/benchmark.h>
#include <wex/juv.h>

#include <cstdint>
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

template <class T, class R = T> using Unary = void(std::int32_t, const T*, R*);
template <class T> using Binary = void(std::int32_t, const T*, const T*, T*);
template <class T> using TwoResults = void(std::int32_t, const T*, T*, T*);

// f is of one of these shapes, with arguments of type T and results of type R.
template <class T, class R = T, class F> void add(const std::string& name, F* f, Range range, int n = N) {
    benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
        const std::vector<T> a = arguments<T>(range, 1), b = arguments<T>(range, 2);
        std::vector<R> r(N), r2(N);
        for (auto _ : state) {
            if constexpr (std::is_same_v<F, Binary<T>>)
                f(n, a.data(), b.data(), r.data());
            else if constexpr (std::is_same_v<F, TwoResults<T>>)
                f(n, a.data(), r.data(), r2.data());
            else
                f(n, a.data(), r.data());
            benchmark::ClobberMemory();
        }
        state.SetItemsProcessed(state.iterations() * n);
    });
}

// The yardstick: f in a plain loop, or one for each result.
template <class T, class F, class R = T> [[gnu::noinline]] void loop(std::int32_t n, const T* a, R* r) {
    for (int i = 0; i < n; ++i) r[i] = F()(a[i]);
}
template <class T, class F> [[gnu::noinline]] void loop(std::int32_t n, const T* a, const T* b, T* r) {
    for (int i = 0; i < n; ++i) r[i] = F()(a[i], b[i]);
}
template <class T, class F> [[gnu::noinline]] void loop(std::int32_t n, const T* a, T* r1, T* r2) {
    for (int i = 0; i < n; ++i) r1[i] = F().first(a[i]);
    for (int i = 0; i < n; ++i) r2[i] = F().second(a[i]);
}

struct Register {
    template <class F> Register(F f) { f(); }
};

}  // namespace bench

// The three accuracies of function NAME in both precisions, each beside the yardstick that follows the range.
#define COMPARE(SHAPE, NAME, LOW, HIGH, ...) COMPARE_MORE(, SHAPE, NAME, LOW, HIGH, __VA_ARGS__)
// The same for less common arguments: MORE ends the benchmark's name.
#define COMPARE_MORE(MORE, SHAPE, NAME, LOW, HIGH, ...)                     \
    static const bench::Register NAME##MORE##_##SHAPE([] {                  \
        using F = decltype(__VA_ARGS__);                                    \
        bench::Range range{LOW, HIGH};                                      \
        bench::SHAPE<double>* d = bench::loop<double, F>;                   \
        bench::SHAPE<float>* s = bench::loop<float, F>;                     \
        bench::add<double>("d" #NAME #MORE "/HA", _juvd##NAME, range);      \
        bench::add<double>("d" #NAME #MORE "/LA", _juvd##NAME##_50, range); \
        bench::add<double>("d" #NAME #MORE "/EP", _juvd##NAME##_26, range); \
        bench::add<double>("d" #NAME #MORE "/loop", d, range);              \
        bench::add<float>("s" #NAME #MORE "/HA", _juvs##NAME, range);       \
        bench::add<float>("s" #NAME #MORE "/LA", _juvs##NAME##_21, range);  \
        bench::add<float>("s" #NAME #MORE "/EP", _juvs##NAME##_11, range);  \
        bench::add<float>("s" #NAME #MORE "/loop", s, range);               \
    });
