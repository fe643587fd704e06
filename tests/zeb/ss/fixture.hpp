// Statistics entries by number type, and a task with data of its own.
#pragma once
#include <gmock/gmock.h>
#include <wex/zeb_ss.h>

#include <cstdint>
#include <cstring>
#include <deque>
#include <vector>

#include "threads.hpp"

using Compute = std::int32_t (*)(ZebSSTask*, std::uint64_t, std::uint64_t, const ThreadServices*);

// SS_ENTRY(Basic) defines Basic<T>, the entry for number type T.
#define SS_ENTRY(NAME)                                          \
    template <class T> constexpr Compute NAME{};                \
    template <> constexpr Compute NAME<double> = _zebdSS##NAME; \
    template <> constexpr Compute NAME<float> = _zebsSS##NAME;

enum class Integers { NARROW, WIDE };

// Observations and a task over them. The task's arrays and integers live as long as this does.
template <class T> class Dataset {
    ZebSSTask* task = nullptr;
    Integers width;
    std::deque<std::vector<std::int64_t>> kept_integers;  // narrow ones lie in the lower halves, side by side
    std::deque<std::vector<T>> kept_numbers;

    void* keep(const std::vector<std::int64_t>& values) {
        kept_integers.push_back(values);
        if (width == Integers::NARROW) {
            auto narrow = reinterpret_cast<char*>(kept_integers.back().data());
            for (std::size_t i = 0; i < values.size(); ++i) {
                const auto value = std::int32_t(values[i]);
                std::memcpy(narrow + i * sizeof value, &value, sizeof value);
            }
        }
        return kept_integers.back().data();
    }

  public:
    // `values` are given by observation, p for each, and stored as the task wants them.
    Dataset(std::int64_t p, const std::vector<double>& values, std::int64_t storage = ZEB_SS_BY_OBSERVATION,
            Integers width = Integers::NARROW)
        : width(width) {
        const std::int64_t n = std::int64_t(values.size()) / p;
        std::vector<T>& x = kept_numbers.emplace_back(values.size());
        for (std::int64_t i = 0; i < n; ++i)
            for (std::int64_t j = 0; j < p; ++j)
                x[storage == ZEB_SS_BY_VARIABLE ? j * n + i : i * p + j] = T(values[i * p + j]);
        EXPECT_EQ(create(keep({p}), keep({n}), keep({storage}), x.data()), ZEB_SS_OK);
    }
    ~Dataset() { __zebSSDeleteTask(&task); }
    Dataset(const Dataset&) = delete;
    operator ZebSSTask*() const { return task; }
    ZebSSTask& record() const { return *task; }

    // Sets a field to integers or numbers, and returns the numbers, where results appear.
    void integers(ZebSSField field, const std::vector<std::int64_t>& values) {
        EXPECT_EQ(__zebiSSEditTask(task, field, keep(values)), ZEB_SS_OK);
    }
    std::vector<T>& numbers(ZebSSField field, const std::vector<double>& values) {
        std::vector<T>& copy = kept_numbers.emplace_back(values.begin(), values.end());
        EXPECT_EQ(edit(field, copy.data()), ZEB_SS_OK);
        return copy;
    }
    // Room for `size` results.
    std::vector<T>& result(ZebSSField field, std::size_t size) { return numbers(field, std::vector<double>(size)); }

  private:
    std::int32_t create(void* p, void* n, void* storage, T* x) {
        const std::uint32_t wide = width == Integers::WIDE;
        if constexpr (sizeof(T) == 8)
            return __zebdSSNewTask(&task, p, n, storage, x, nullptr, nullptr, wide);
        else
            return __zebsSSNewTask(&task, p, n, storage, x, nullptr, nullptr, wide);
    }
    std::int32_t edit(ZebSSField field, T* values) { return __zebdSSEditTask(task, field, values); }
};

// Typed suites run for both.
using Precisions = testing::Types<double, float>;
