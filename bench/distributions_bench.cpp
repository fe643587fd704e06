// Random distributions from MT19937, 16,384 numbers a call, 100 and one, one thread, beside the standard library's.
#include <benchmark/benchmark.h>
#include <wex/zeb.h>

#include <cstdint>
#include <functional>
#include <random>
#include <string>
#include <utility>
#include <vector>

namespace {

template <class T> using Draw = std::function<std::int32_t(StreamState*, std::int32_t, T*)>;

template <class T> void draw(benchmark::State& state, const Draw<T>& distribution) {
    StreamState* stream;
    __zebNewStreamEx(&stream, ZEB_MT19937, 0, nullptr);
    const auto n = std::int32_t(state.range());
    std::vector<T> r(n);
    for (auto _ : state) {
        if (distribution(stream, n, r.data())) state.SkipWithError("no numbers");
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * n);
    __zebDeleteStream(&stream);
}

void standard(benchmark::State& state, auto distribution) {
    std::mt19937 engine;
    std::vector<decltype(0 + distribution(engine))> r(16384);
    for (auto _ : state) {
        for (auto& x : r) x = distribution(engine);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * 16384);
}

// For at least so many numbers a call.
template <class T> void add(const std::string& name, const Draw<T>& distribution, int least = 1) {
    for (int n : {16384, 100, 1})
        if (n >= least)
            benchmark::RegisterBenchmark(name.c_str(), [=](auto& state) { draw<T>(state, distribution); })->Arg(n);
}
// With the standard library's distribution of the same law, if it has one.
void add_standard(const std::string& name, auto distribution) {
    benchmark::RegisterBenchmark((name + "/standard").c_str(), [=](auto& state) { standard(state, distribution); });
}

// Both precisions of an entry; the arguments after r follow.
#define ADD(NAME, METHOD, LABEL, ...)                                                                           \
    add<double>(LABEL, [=](auto s, int n, double* r) { return _zebdRng##NAME(METHOD, s, n, r, __VA_ARGS__); }); \
    add<float>(std::string(LABEL) + "/float",                                                                   \
               [=](auto s, int n, float* r) { return _zebsRng##NAME(METHOD, s, n, r, __VA_ARGS__); })
#define ADD_WHOLE(NAME, LABEL, ...) \
    add<std::int32_t>(LABEL, [=](auto s, int n, std::int32_t* r) { return _zebiRng##NAME(0, s, n, r, __VA_ARGS__); })

[[maybe_unused]] const bool registered = [] {
    ADD(Uniform, 0, "Uniform", 2, 5);
    add_standard("Uniform", std::uniform_real_distribution<>(2, 5));
    ADD_WHOLE(Uniform, "Whole", -5, 12);
    add_standard("Whole", std::uniform_int_distribution<>(-5, 11));
    ADD(Gaussian, 0, "GaussianBoxMuller", 0, 1);
    ADD(Gaussian, 1, "GaussianBoxMuller2", 0, 1);
    ADD(Gaussian, 2, "GaussianICDF", 0, 1);
    add_standard("Gaussian", std::normal_distribution<>());
    for (int d : {3, 30, 1000}) {
        const std::vector<double> a(d), t(d * d, 0.1);
        const auto vectors = [=](auto s, int n, double* r) {
            return _zebdRngGaussianMV(1, s, n / d, r, d, ZEB_STORAGE_FULL, a.data(), t.data());
        };
        add<double>("GaussianMV of " + std::to_string(d), vectors, d);
    }
    ADD(Lognormal, 0, "Lognormal", 0, 1, 0, 1);
    add_standard("Lognormal", std::lognormal_distribution<>());
    ADD(Cauchy, 0, "Cauchy", 0, 1);
    add_standard("Cauchy", std::cauchy_distribution<>());
    ADD(Exponential, 0, "Exponential", 0, 1);
    add_standard("Exponential", std::exponential_distribution<>());
    ADD(Weibull, 0, "Weibull", 2.5f, 0, 1);
    add_standard("Weibull", std::weibull_distribution<>(2.5));
    ADD(Rayleigh, 0, "Rayleigh", 0, 1);
    ADD(Gumbel, 0, "Gumbel", 0, 1);
    add_standard("Gumbel", std::extreme_value_distribution<>());
    ADD(Laplace, 0, "Laplace", 0, 1);
    for (double shape : {0.3, 0.8, 5.}) {
        const std::string name = "Gamma of " + std::to_string(shape).substr(0, 3);
        ADD(Gamma, 0, name, shape, 0, 1);
        add_standard(name, std::gamma_distribution<>(shape));
    }
    for (const auto& shapes : {std::pair{0.3, 0.4}, {0.4, 5.}, {2., 3.}}) {
        const double p = shapes.first, q = shapes.second;
        const std::string name = "Beta of " + std::to_string(p).substr(0, 3) + " and " + std::to_string(q).substr(0, 3);
        ADD(Beta, 0, name, p, q, 0, 1);
    }
    ADD_WHOLE(Bernoulli, "Bernoulli", 0.3);
    add_standard("Bernoulli", std::bernoulli_distribution(0.3));
    ADD_WHOLE(Geometric, "Geometric", 0.05);
    add_standard("Geometric", std::geometric_distribution<>(0.05));
    for (int trials : {20, 1000, 1'000'000}) {
        const std::string name = "Binomial of " + std::to_string(trials);
        ADD_WHOLE(Binomial, name, trials, 0.3);
        add_standard(name, std::binomial_distribution<>(trials, 0.3));
    }
    for (int items : {100, 10'000, 100'000'000})
        ADD_WHOLE(Hypergeometric, "Hypergeometric of " + std::to_string(items), items, items / 10 * 3, items / 5);
    for (int mean : {5, 100, 1'000'000}) {
        const std::string name = "Poisson of " + std::to_string(mean);
        ADD_WHOLE(Poisson, name, mean);
        add_standard(name, std::poisson_distribution<>(mean));
    }
    add<std::int32_t>("PoissonNormal of 100",
                      [](auto s, int n, auto* r) { return _zebiRngPoisson(ZEB_POISSON_NORMAL, s, n, r, 100); });
    add<std::int32_t>("PoissonV of 100", [means = std::vector<double>(16384, 100)](auto s, int n, auto* r) {
        return _zebiRngPoissonV(0, s, n, r, means.data());
    });
    for (const auto& parameters : {std::pair{5, 0.3}, {50, 0.05}, {2, 0.002}}) {
        const auto a = parameters.first;
        const double p = parameters.second;
        const std::string name = "Negbinomial of " + std::to_string(a);
        ADD_WHOLE(Negbinomial, name, a, p);
        add_standard(name, std::negative_binomial_distribution<>(a, p));
    }
    return true;
}();

}  // namespace
