#include "df/construct/construction.hpp"

#include "df/views.hpp"

namespace df {
namespace {

// Values to read and `needed` coefficients a cell: interpolation looks for them at these distances.
DFStatus check_storage(const DFTask& task, std::int64_t needed) {
    if (!values_given(task)) return DF_BAD_Y;
    if (!coefficients_given(task)) return DF_BAD_COEFFICIENTS;
    return task.order == needed ? DF_OK : DF_BAD_ORDER;
}

// A derivative given at each end.
bool two_derivatives(std::int64_t bc_type) {
    return bc_type == (DF_BC_FIRST_LEFT | DF_BC_FIRST_RIGHT) || bc_type == (DF_BC_FIRST_LEFT | DF_BC_SECOND_RIGHT) ||
           bc_type == (DF_BC_SECOND_LEFT | DF_BC_FIRST_RIGHT) || bc_type == (DF_BC_SECOND_LEFT | DF_BC_SECOND_RIGHT);
}

DFStatus check_ends(const DFTask& task, const Requirements& requirements) {
    switch (task.bc_type) {
        case DF_BC_NONE:
            return requirements.may_lack_conditions ? DF_OK : DF_BAD_BC_TYPE;
        case DF_BC_NOT_A_KNOT:
        case DF_BC_FREE_END:
            return DF_OK;
        case DF_BC_PERIODIC: {
            const bool needed = requirements.needs_periodic_value || task.type == 0 || task.type == 3;
            return needed && !task.bc ? DF_BAD_BC : DF_OK;
        }
        default:
            return !two_derivatives(task.bc_type) ? DF_BAD_BC_TYPE : task.bc ? DF_OK : DF_BAD_BC;
    }
}

}  // namespace

DFStatus check(const DFTask* task, std::int64_t method, const Requirements& requirements) {
    if (!task) return DF_NULL_TASK;
    if (requirements.only_method_zero && method != 0) return DF_BAD_METHOD;
    if (task->nx < requirements.least_sites) return DF_BAD_NX;
    if (!valid_value_hint(task->yhint)) return DF_BAD_YHINT;
    if (requirements.end_conditions) {
        if (DFStatus status = check_ends(*task, requirements)) return status;
    }
    if (requirements.internal_conditions && !task->ic) return DF_BAD_IC;
    return check_storage(*task, requirements.coefficients);
}

DFStatus check_quadratic(const DFTask* task) {
    if (!task) return DF_NULL_TASK;
    if (task->nx < 2) return DF_BAD_NX;
    if (!valid_value_hint(task->yhint)) return DF_BAD_YHINT;
    if (task->type == 0) {
        if (task->bc_type != DF_BC_MIDPOINT_VALUE) return DF_BAD_BC_TYPE;
    } else {
        if (task->type != 1) return DF_BAD_METHOD;
        if (!(task->ic_type & DF_IC_KNOTS)) return DF_BAD_IC_TYPE;
        if (!two_derivatives(task->bc_type)) return DF_BAD_BC_TYPE;
    }
    if (!task->bc) return DF_BAD_BC;
    return check_storage(*task, 3);
}

template <class T> DFStatus check_periodic_values(const DFTask& task) {
    for (std::int64_t f = 0; f < task.ny; ++f) {
        const Values<T> y(task, f);
        if (!(y[0] == y[task.nx - 1])) return DF_BAD_PERIODIC_VALUES;
    }
    return DF_OK;
}
template DFStatus check_periodic_values<double>(const DFTask&);
template DFStatus check_periodic_values<float>(const DFTask&);

}  // namespace df
