// What the constructions have in common: which tasks they accept, and the conditions at the two ends of a spline.
#pragma once
#include "df/task.hpp"

namespace df {

// What a construction asks of a task.
struct Requirements {
    std::int64_t least_sites;
    std::int64_t coefficients;  // a cell
    bool only_method_zero = false;
    bool end_conditions = true;         // bc_type means something beyond "periodic"
    bool may_lack_conditions = false;   // bc_type may be 0
    bool needs_periodic_value = false;  // bc also for periodic splines of any type
    bool internal_conditions = false;   // needs ic
};

// The first thing that keeps the construction from reading all it needs and writing all it computes, or DF_OK.
DFStatus check(const DFTask* task, std::int64_t method, const Requirements& requirements);
// The same for quadratic splines, whose end conditions are of other kinds.
DFStatus check_quadratic(const DFTask* task);

enum class Condition { none, not_a_knot, first_derivative, second_derivative, periodic };
template <class T> struct End {
    Condition condition = Condition::none;
    T value = 0;
};
template <class T> struct Ends {
    End<T> left, right;
    bool periodic() const { return left.condition == Condition::periodic; }
};

// The conditions of a task that was found valid.
template <class T> Ends<T> ends(const DFTask& task) {
    const T* bc = static_cast<const T*>(task.bc);
    auto first = [&](int i) { return End<T>{Condition::first_derivative, bc[i]}; };
    auto second = [&](int i) { return End<T>{Condition::second_derivative, bc[i]}; };
    switch (task.bc_type) {
        case DF_BC_NOT_A_KNOT:
            return {{Condition::not_a_knot}, {Condition::not_a_knot}};
        case DF_BC_FREE_END:
            return {{Condition::second_derivative}, {Condition::second_derivative}};
        case DF_BC_FIRST_LEFT | DF_BC_FIRST_RIGHT:
            return {first(0), first(1)};
        case DF_BC_FIRST_LEFT | DF_BC_SECOND_RIGHT:
            return {first(0), second(1)};
        case DF_BC_SECOND_LEFT | DF_BC_FIRST_RIGHT:
            return {second(0), first(1)};
        case DF_BC_SECOND_LEFT | DF_BC_SECOND_RIGHT:
            return {second(0), second(1)};
        case DF_BC_PERIODIC: {
            const End<T> seam{Condition::periodic, bc ? bc[0] : T(0)};
            return {seam, seam};
        }
        default:
            return {};
    }
}

// DF_BAD_PERIODIC_VALUES when a function of a periodic task does not end where it begins.
template <class T> DFStatus check_periodic_values(const DFTask& task);

}  // namespace df

// The exported entries of a construction: construct<T>(task, method, services) in both precisions.
#define DF_CONSTRUCTION(NAME, construct)                                                       \
    std::int32_t wex_df_kernel_dDF##NAME##1D(DFTask * task, std::int64_t, std::int64_t method, \
                                             const ThreadServices* services) {                 \
        return construct<double>(task, method, services);                                      \
    }                                                                                          \
    std::int32_t wex_df_kernel_sDF##NAME##1D(DFTask * task, std::int64_t, std::int64_t method, \
                                             const ThreadServices* services) {                 \
        return construct<float>(task, method, services);                                       \
    }
