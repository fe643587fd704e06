// Default cubic splines: the second derivatives at the inner sites are given (ic), so each cell follows on its own.
#include "df/construct/construction.hpp"
#include "df/construct/value_rows.hpp"

namespace df {
namespace {

// Half the second derivative at an end, which its condition stands for. The cell at the end has this width and chord;
// `known` is half the second derivative at its other side, `next_cubic` the third coefficient of the cell beside it.
template <class T> T half_second(End<T> end, T width, T chord, T known, T next_cubic, T outward) {
    switch (end.condition) {
        case Condition::first_derivative:
            return T(1.5) * outward * (end.value - chord) / width - known / 2;
        case Condition::not_a_knot:
            return known + outward * 3 * width * next_cubic;
        default:
            return end.value / 2;
    }
}

// The cells from number `first` up to the one before `end`; y and c begin with the first of them.
template <class T>
void construct(const Partition<T>& x, const Ends<T>& ends, const T* second, std::int64_t first, std::int64_t end,
               const T* y, T* c) {
    const std::int64_t last = x.cells() - 1;
    const bool not_a_knot = ends.left.condition == Condition::not_a_knot;
    auto cubic = [&](std::int64_t i) { return (second[i] - second[i - 1]) / 6 * x.inverse_width(i); };
    for (std::int64_t i = first; i < end; ++i, ++y, c += 4) {
        const T width = x.width(i), inverse = x.inverse_width(i), chord = (y[1] - y[0]) * inverse;
        T left = i > 0 ? second[i - 1] / 2 : 0, right = i < last ? second[i] / 2 : 0;
        if (i == 0) left = half_second(ends.left, width, chord, right, not_a_knot ? cubic(1) : 0, T(-1));
        if (i == last) right = half_second(ends.right, width, chord, left, not_a_knot ? cubic(last - 1) : 0, T(1));
        c[0] = y[0];
        c[2] = left;
        c[3] = (right - left) / 3 * inverse;
        const bool given = i == 0 && ends.left.condition == Condition::first_derivative;
        c[1] = given ? ends.left.value : chord - width * (c[2] + c[3] * width);
    }
}

template <class T> DFStatus default_cubic(const DFTask* task, std::int64_t method, const ThreadServices*) {
    const bool not_a_knot = task && task->bc_type == DF_BC_NOT_A_KNOT;
    const Requirements requirements{.least_sites = not_a_knot ? 4 : 3,
                                    .coefficients = 4,
                                    .needs_periodic_value = true,
                                    .internal_conditions = true};
    if (DFStatus status = check(task, method, requirements)) return status;
    const Ends<T> ends = df::ends<T>(*task);
    if (ends.periodic()) {
        if (DFStatus status = check_periodic_values<T>(*task)) return status;
    }
    const Partition<T> x(*task);
    for_each_block<T>(*task, 0, task->ny, 0, x.cells(), [&](std::int64_t f, std::int64_t cell, int cells, const T* y) {
        construct(x, ends, static_cast<const T*>(task->ic), cell, cell + cells, y,
                  coefficients<T>(*task, f) + 4 * cell);
    });
    return DF_OK;
}

}  // namespace
}  // namespace df

DF_CONSTRUCTION(DefaultCubicSpline, df::default_cubic)
