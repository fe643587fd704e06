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
        case Condition::second_derivative:
        case Condition::periodic:
        case Condition::none:
            break;
    }
    return end.value / 2;
}

// `count` cells from number `first` on; y and c begin with the first of them.
template <class T>
void construct(const Partition<T>& x, const Ends<T>& ends, const T* second, std::int64_t first, int count, const T* y,
               T* c) {
    const std::int64_t last = x.cells() - 1;
    const Partition<T> sites = x;  // a copy, which no coefficient can overwrite: the loop becomes vectors
    // Cell i of them with these halves of the second derivatives at its sites.
    auto store = [=](std::int64_t i, T left, T right) {
        const T width = sites.width(first + i), inverse = sites.inverse_width(first + i);
        const T cubic = (right - left) / 3 * inverse;
        c[4 * i] = y[i];
        c[4 * i + 1] = (y[i + 1] - y[i]) * inverse - width * (left + cubic * width);
        c[4 * i + 2] = left;
        c[4 * i + 3] = cubic;
    };
    const bool at_left_end = first == 0, at_right_end = first + count == x.cells();
    const T* const behind = second + first;  // a cell's right site
    for (std::int64_t i = at_left_end; i < count - at_right_end; ++i) store(i, behind[i - 1] / 2, behind[i] / 2);

    auto half_at_end = [&](End<T> end, std::int64_t i, std::int64_t next, T known, T outward) {
        const T chord = (y[i + 1] - y[i]) * x.inverse_width(first + i);
        const T next_cubic =
            end.condition == Condition::not_a_knot ? (second[next] - second[next - 1]) / 6 * x.inverse_width(next) : 0;
        return half_second(end, x.width(first + i), chord, known, next_cubic, outward);
    };
    if (at_left_end) {
        const T right = second[0] / 2;
        store(0, half_at_end(ends.left, 0, 1, right, T(-1)), right);
        // The way through the second derivative has rounded a given slope.
        if (ends.left.condition == Condition::first_derivative) c[1] = ends.left.value;
    }
    if (at_right_end) {
        const T left = second[last - 1] / 2;
        store(count - 1, left, half_at_end(ends.right, count - 1, last - 1, left, T(1)));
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
        construct(x, ends, static_cast<const T*>(task->ic), cell, cells, y, coefficients<T>(*task, f) + 4 * cell);
    });
    return DF_OK;
}

}  // namespace
}  // namespace df

DF_CONSTRUCTION(DefaultCubicSpline, df::default_cubic)
