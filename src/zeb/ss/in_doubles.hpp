// What needs more digits or a wider range than floats have, computed in doubles.
#pragma once
#include <algorithm>
#include <initializer_list>
#include <vector>

#include "zeb/ss/task.hpp"

namespace ss {

struct Numbers {
    Field field;
    std::int64_t count;
};

// Returns compute(task) with the numbers of a task as doubles: those that it reads, and its results, which come back as
// floats.
template <class Compute>
auto in_doubles(const ZebSSTask& floats, std::initializer_list<Numbers> given, std::initializer_list<Numbers> results,
                const Compute& compute) {
    ZebSSTask task = floats;
    std::vector<std::vector<double>> copies;
    for (const auto& list : {given, results}) {
        for (const auto [field, count] : list) {
            const float* const numbers = floats.array<float>(field);
            if (numbers) task.fields[field] = copies.emplace_back(numbers, numbers + count).data();
        }
    }
    const auto result = compute(&task);
    for (const auto [field, count] : results) std::copy_n(task.array<double>(field), count, floats.array<float>(field));
    return result;
}

}  // namespace ss
