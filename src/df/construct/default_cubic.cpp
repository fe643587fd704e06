// Default cubic splines: the second derivatives at the inner sites are given (ic), so each cell follows on its own.
#include "df/construct/construction.hpp"
#include "df/views.hpp"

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

template <class T> void construct(const Partition<T>& x, Values<T> y, const Ends<T>& ends, const T* second, T* c) {
    const std::int64_t last = x.cells() - 1;
    const bool not_a_knot = ends.left.condition == Condition::not_a_knot;
    auto cubic = [&](std::int64_t i) { return (second[i] - second[i - 1]) / 6 * x.inverse_width(i); };
    for (std::int64_t i = 0; i <= last; ++i, c += 4) {
        const T width = x.width(i), inverse = x.inverse_width(i), chord = (y[i + 1] - y[i]) * inverse;
        T left = i > 0 ? second[i - 1] / 2 : 0, right = i < last ? second[i] / 2 : 0;
        if (i == 0) left = half_second(ends.left, width, chord, right, not_a_knot ? cubic(1) : 0, T(-1));
        if (i == last) right = half_second(ends.right, width, chord, left, not_a_knot ? cubic(last - 1) : 0, T(1));
        c[0] = y[i];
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
    for (std::int64_t f = 0; f < task->ny; ++f) {
        construct(x, Values<T>(*task, f), ends, static_cast<const T*>(task->ic), coefficients<T>(*task, f));
    }
    return DF_OK;
}

}  // namespace
}  // namespace df

DF_CONSTRUCTION(DefaultCubicSpline, df::default_cubic)
