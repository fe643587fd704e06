// Uniform numbers of every generator, 16,384 a call, one thread, beside the standard library's engine in a loop.
#include <benchmark/benchmark.h>
#include <wex/zeb.h>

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
BENCHMARK_CAPTURE(skip, MT19937, 0x800000);
BENCHMARK_CAPTURE(skip, SFMT19937, 0xD00000);
BENCHMARK_CAPTURE(skip, MRG32K3A, 0x300000);

const struct {
    std::string name;
    BrngId id;
    std::vector<std::uint32_t> seeds;
} GENERATORS[] = {
    {"MCG31M1", 0x100000, {}},
    {"MCG59", 0x400000, {}},
    {"R250", 0x200000, {}},
    {"MT19937", 0x800000, {}},
    {"MT2203", 0x900000, {}},
    {"SFMT19937", 0xD00000, {}},
    {"MRG32K3A", 0x300000, {}},
    {"WH", 0x500000, {}},
    {"Sobol", 0x600000, {}},
    {"Sobol of 10", 0x600000, {10}},
    {"Niederreiter of 40", 0x700000, {40}},
    {"Niederreiter of 300", 0x700000, {300}},
    {"TRNG", 0xE00000, {}},
    {"ARS5", 0xF00000, {}},
    {"PHILOX4X32X10", 0x1000000, {}},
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
