// The data-fitting task: one record for both precisions, and the parts of it that every operation reads.
#pragma once
#include <wex/df.h>

#include <cstddef>
#include <cstdint>

struct DFTask {
    std::uint32_t wide_integers = 0;  // 1: the caller's integer results have 64 bits, 0: 32
    std::uint8_t object_kind = 4;     // 4 marks a data-fitting task
    std::uint32_t is_double = 0;      // precision of all data
    std::uint32_t dimension = 1;      // 1
    std::int64_t nx = 0;              // sites of the partition
    const void* x = nullptr;
    std::int64_t xhint = 0;
    std::int64_t ny = 0;       // functions
    const void** y = nullptr;  // their values: one pointer each, or a single one when they are stored site by site
    std::int64_t yhint = 0;
    std::int64_t order = 0;  // coefficients a cell
    std::int64_t type = 0;
    std::int64_t ic_type = 0;
    const void* ic = nullptr;
    std::int64_t bc_type = 0;
    const void* bc = nullptr;
    void** coefficients = nullptr;  // one pointer for each function
    std::int64_t coefficient_hint = 0;
    std::int64_t check_flag = 0;
};

namespace df {

inline std::size_t element_size(const DFTask& task) { return task.is_double ? sizeof(double) : sizeof(float); }
inline bool uniform_partition(const DFTask& task) { return task.xhint & DF_UNIFORM_PARTITION; }
inline bool values_by_site(const DFTask& task) { return task.yhint == DF_VALUES_BY_SITE; }

inline bool valid_value_hint(std::int64_t hint) {
    return hint == DF_NO_HINT || hint == DF_VALUES_BY_FUNCTION || hint == DF_VALUES_BY_SITE || hint == DF_VALUES_APART;
}

}  // namespace df
