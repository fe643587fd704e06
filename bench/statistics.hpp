// Statistics of samples of four shapes, double precision, one thread. Items are values, n p of them a call.
#pragma once
#include <benchmark/benchmark.h>
#include <wex/zeb_ss.h>

#include <cstdint>
#include <deque>
#include <random>
#include <string>
#include <utility>
#include <vector>

struct Sample {
    std::int64_t n, p, storage;
    std::vector<double> x;
    ZebSSTask* task = nullptr;

    Sample(std::int64_t n, std::int64_t p, std::int64_t storage) : n(n), p(p), storage(storage), x(n * p) {
        std::mt19937_64 random;
        std::normal_distribution<double> normal(3, 2);
        for (double& value : x) value = normal(random);
        __zebdSSNewTask(&task, &this->p, &this->n, &this->storage, x.data(), nullptr, nullptr, 1);
    }
    ~Sample() { __zebSSDeleteTask(&task); }
    Sample(const Sample&) = delete;

    double at(std::int64_t i, std::int64_t j) const { return x[storage == ZEB_SS_BY_VARIABLE ? j * n + i : i * p + j]; }
    // Fields of the task: numbers, or room for results, and integers.
    double* numbers(ZebSSField field, std::vector<double> values) {
        double* const kept = kept_numbers.emplace_back(std::move(values)).data();
        __zebdSSEditTask(task, field, kept);
        return kept;
    }
    void integers(ZebSSField field, std::vector<std::int64_t> values) {
        __zebiSSEditTask(task, field, kept_integers.emplace_back(std::move(values)).data());
    }

  private:
    std::deque<std::vector<double>> kept_numbers;
    std::deque<std::vector<std::int64_t>> kept_integers;
};

struct Shape {
    const char* name;
    std::int64_t n, p, storage;
};
inline const std::vector<Shape> SHAPES = {{"10 x 5 by variable", 10, 5, ZEB_SS_BY_VARIABLE},
                                          {"1000000 x 1", 1'000'000, 1, ZEB_SS_BY_VARIABLE},
                                          {"20000 x 64 by variable", 20'000, 64, ZEB_SS_BY_VARIABLE},
                                          {"20000 x 64 by observation", 20'000, 64, ZEB_SS_BY_OBSERVATION}};

// Measures, for each shape, the function that prepare(sample) returns; it returns 0, or anything else when it fails.
template <class Prepare>
bool measure(const std::string& name, Prepare prepare, const std::vector<Shape>& shapes = SHAPES) {
    for (const Shape& shape : shapes) {
        benchmark::RegisterBenchmark((name + "/" + shape.name).c_str(), [=](benchmark::State& state) {
            Sample sample(shape.n, shape.p, shape.storage);
            auto run = prepare(sample);
            for (auto _ : state) {
                if (run()) state.SkipWithError("failed");
                benchmark::ClobberMemory();
            }
            state.SetItemsProcessed(state.iterations() * shape.n * shape.p);
        });
    }
    return true;
}
