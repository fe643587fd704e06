// Uniform numbers of every generator, 16,384 a call, one thread, beside the standard library's engine in a loop.
#include <benchmark/benchmark.h>
#include <wex/zeb.h>

#include <cstdint>
#include <random>
#include <string>
#include <vector>

namespace {

constexpr int N = 16384;

void standard_mt19937(benchmark::State& state) {
    std::mt19937 engine;
    std::vector<double> r(N);
    for (auto _ : state) {
        for (double& x : r) x = engine() * 0x1p-32;
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * N);
}
BENCHMARK(standard_mt19937);

template <class T> void draw(benchmark::State& state, BrngId id, std::vector<std::uint32_t> seeds) {
    StreamState* stream;
    __zebNewStreamEx(&stream, id, std::int32_t(seeds.size()), seeds.data());
    BrngProperties generator;
    __zebGetBrngProperties(id, &generator);
    std::vector<T> r(N * (std::is_integral_v<T> ? generator.OutWordBytes / 4 : 1));
    for (auto _ : state) {
        std::int32_t status;
        if constexpr (std::is_same_v<T, double>)
            status = generator.dBRng(stream, N, r.data(), 0, 1);
        else if constexpr (std::is_same_v<T, float>)
            status = generator.sBRng(stream, N, r.data(), 0, 1);
        else
            status = generator.iBRng(stream, N, r.data());
        if (status) state.SkipWithError("no numbers");
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * N);
    __zebDeleteStream(&stream);
}

// Moving a stream on by 2^62 numbers.
void skip(benchmark::State& state, BrngId id) {
    StreamState* stream;
    __zebNewStreamEx(&stream, id, 0, nullptr);
    for (auto _ : state)
        if (__zebSkipAheadStream(stream, std::uint64_t(1) << 62)) state.SkipWithError("no skip");
    __zebDeleteStream(&stream);
}
BENCHMARK_CAPTURE(skip, MT19937, ZEB_MT19937);
BENCHMARK_CAPTURE(skip, SFMT19937, ZEB_SFMT19937);
BENCHMARK_CAPTURE(skip, MRG32K3A, ZEB_MRG32K3A);

const struct {
    std::string name;
    BrngId id;
    std::vector<std::uint32_t> seeds;
} GENERATORS[] = {
    {"MCG31M1", ZEB_MCG31M1, {}},
    {"MCG59", ZEB_MCG59, {}},
    {"R250", ZEB_R250, {}},
    {"MT19937", ZEB_MT19937, {}},
    {"MT2203", ZEB_MT2203, {}},
    {"SFMT19937", ZEB_SFMT19937, {}},
    {"MRG32K3A", ZEB_MRG32K3A, {}},
    {"WH", ZEB_WH, {}},
    {"Sobol", ZEB_SOBOL, {}},
    {"Sobol of 10", ZEB_SOBOL, {10}},
    {"Niederreiter of 40", ZEB_NIEDERR, {40}},
    {"Niederreiter of 300", ZEB_NIEDERR, {300}},
    {"TRNG", ZEB_HARDWARE, {}},
    {"ARS5", ZEB_ARS5, {}},
    {"PHILOX4X32X10", ZEB_PHILOX4X32X10, {}},
};

[[maybe_unused]] const bool registered = [] {
    for (const auto& g : GENERATORS) {
        benchmark::RegisterBenchmark((g.name + "/doubles").c_str(), draw<double>, g.id, g.seeds);
        benchmark::RegisterBenchmark((g.name + "/floats").c_str(), draw<float>, g.id, g.seeds);
        benchmark::RegisterBenchmark((g.name + "/words").c_str(), draw<std::uint32_t>, g.id, g.seeds);
    }
    return true;
}();

}  // namespace
