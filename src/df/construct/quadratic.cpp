// Quadratic splines: the default one, whose pieces meet at the sites, and the one with knots between the sites.
#include "df/construct/construction.hpp"
#include "df/construct/tridiagonal.hpp"
#include "df/knots.hpp"

namespace df {
namespace {

// Each cell is the parabola through its two values and the value in its middle. The first middle is given, each further
// one makes the slope continuous.
template <class T> void default_quadratic(const Partition<T>& x, Values<T> y, T middle, T* c) {
    T inverse_before = 0;  // of the width of the cell before
    for (std::int64_t i = 0; i < x.cells(); ++i, c += 3) {
        const T width = x.width(i), inverse = x.inverse_width(i);
        if (i > 0) {
            const T slopes = (y[i - 1] + 3 * y[i]) * inverse_before + (3 * y[i] + y[i + 1]) * inverse;
            middle = width / 4 * slopes - width * inverse_before * middle;
        }
        c[0] = y[i];
        c[1] = (4 * middle - 3 * y[i] - y[i + 1]) * inverse;
        c[2] = 2 * (y[i] - 2 * middle + y[i + 1]) * (inverse * inverse);
        inverse_before = inverse;
    }
}

// One piece for each site, from knot to knot. The slopes at the sites make neighbouring pieces meet with equal value
// and slope; they solve a tridiagonal system.
template <class T> class KnotQuadratic {
    const Partition<T>& x;
    const Ends<T> ends;
    Tridiagonal<T> matrix;
    // For cell i, between the sites i and i + 1: the distances from its knot to them, and for site i the weights of the
    // differences of the values at its left and right.
    wex::Scratch<T> memory;
    T *const to_left, *const to_right, *const left_weight, *const right_weight;

  public:
    DFStatus status = DF_OK;

    KnotQuadratic(const Partition<T>& x, const Ends<T>& ends, const Knots<T>& knots)
        : x(x),
          ends(ends),
          matrix(x.sites),
          memory(4 * x.sites),
          to_left(memory.data()),
          to_right(to_left + x.sites),
          left_weight(to_right + x.sites),
          right_weight(left_weight + x.sites) {
        if (!matrix || !memory) {
            status = DF_NO_MEMORY;
            return;
        }
        const std::int64_t last = x.cells();
        for (std::int64_t i = 0; i < last; ++i) {
            const T knot = knots[i + 1];
            to_left[i] = knot - x[i];
            to_right[i] = x[i + 1] - knot;
        }
        for (std::int64_t i = 1; i < last; ++i) {
            const T span = x.span(i - 1, i + 1);
            left_weight[i] = x.width(i) / span / to_right[i - 1];
            right_weight[i] = x.width(i - 1) / span / to_left[i];
            matrix.lower[i] = left_weight[i] * to_left[i - 1];
            matrix.upper[i] = right_weight[i] * to_right[i];
            matrix.diagonal[i] = 2 + matrix.lower[i] + matrix.upper[i];
        }
        // A given slope is a row of its own; a second derivative says how fast the slope changes towards the neighbour.
        const T left_share = to_right[0] / x.width(0), right_share = to_right[last - 1] / x.width(last - 1);
        const bool left_slope = ends.left.condition == Condition::first_derivative;
        const bool right_slope = ends.right.condition == Condition::first_derivative;
        matrix.diagonal[0] = left_slope ? 1 : 2 - left_share;
        matrix.upper[0] = left_slope ? 0 : left_share;
        matrix.diagonal[last] = right_slope ? 1 : 1 + right_share;
        matrix.lower[last] = right_slope ? 0 : 1 - right_share;
        if (!matrix.factor()) status = DF_SOLVER_FAILED;
    }

    // Writes the pieces of one function; `slopes` has room for all sites.
    void construct(Values<T> y, T* slopes, T* c) const {
        const std::int64_t last = x.cells();
        auto difference = [&](std::int64_t cell) { return y[cell + 1] - y[cell]; };
        auto end_value = [&](End<T> end, std::int64_t cell, T distance) {
            return end.condition == Condition::first_derivative
                       ? end.value
                       : 2 * difference(cell) / x.width(cell) + end.value * distance;
        };
        slopes[0] = end_value(ends.left, 0, -to_left[0]);
        slopes[last] = end_value(ends.right, last - 1, to_right[last - 1]);
        for (std::int64_t i = 1; i < last; ++i) {
            slopes[i] = 2 * (left_weight[i] * difference(i - 1) + right_weight[i] * difference(i));
        }
        matrix.template solve<1>(slopes);

        auto slope_at_knot = [&](std::int64_t cell) {
            return (2 * difference(cell) - to_left[cell] * slopes[cell] - to_right[cell] * slopes[cell + 1]) /
                   x.width(cell);
        };
        for (std::int64_t i = 0; i <= last; ++i, c += 3) {
            c[0] = y[i];
            c[1] = slopes[i];
            c[2] = i < last ? (slope_at_knot(i) - slopes[i]) / (2 * to_left[i])
                            : (slopes[i] - slope_at_knot(i - 1)) / (2 * to_right[i - 1]);
        }
    }
};

template <class T> DFStatus with_knots(const DFTask& task, const Partition<T>& x) {
    const Knots<T> knots(task, x);
    if (!knots.valid()) return DF_BAD_IC;
    const KnotQuadratic<T> spline(x, ends<T>(task), knots);
    if (spline.status) return spline.status;
    const wex::Scratch<T> slopes(x.sites);
    if (!slopes) return DF_NO_MEMORY;
    for (std::int64_t f = 0; f < task.ny; ++f) {
        spline.construct(Values<T>(task, f), slopes.data(), coefficients<T>(task, f));
    }
    return DF_OK;
}

template <class T> DFStatus quadratic(const DFTask* task, std::int64_t, const ThreadServices*) {
    if (DFStatus status = check_quadratic(task)) return status;
    const Partition<T> x(*task);
    if (task->type == 1) return with_knots(*task, x);
    for (std::int64_t f = 0; f < task->ny; ++f) {
        default_quadratic(x, Values<T>(*task, f), *static_cast<const T*>(task->bc), coefficients<T>(*task, f));
    }
    return DF_OK;
}

}  // namespace
}  // namespace df

DF_CONSTRUCTION(QuadraticSpline, df::quadratic)
