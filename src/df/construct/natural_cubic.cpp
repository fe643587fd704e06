// Natural cubic splines: the slopes at the sites make the second derivative continuous. They solve a tridiagonal
// system, the same for all functions, which are therefore solved side by side.
#include "df/construct/cubic_cells.hpp"
#include "df/construct/tridiagonal.hpp"
#include "df/threads.hpp"

namespace df {
namespace {

// The system for the slopes. An inner row weighs the slopes at a site and its neighbours with the widths between them.
template <class T> class SlopeSystem {
    const Partition<T>& x;
    const Ends<T> ends;
    Tridiagonal<T> matrix;
    // A periodic spline has no end, so its matrix has two more corners. They are left out and made up for afterwards:
    // this is the solution for a right side of the corner weights.
    Scratch<T> corner;
    T corner_factor = 0;

    static void end_row(End<T> end, T next_width, T both, T& diagonal, T& beside) {
        switch (end.condition) {
            case Condition::first_derivative:
                diagonal = 1, beside = 0;
                break;
            case Condition::second_derivative:
                diagonal = 2, beside = 1;
                break;
            default:
                diagonal = next_width, beside = both;
                break;  // not a knot
        }
    }
    void periodic_rows() {
        const std::int64_t last = x.cells() - 1;
        const T first = x.width(0), seam = x.width(last), before = x.width(last - 1);
        matrix.diagonal[0] = first + 2 * seam, matrix.upper[0] = seam;
        matrix.diagonal[last] = before + 2 * seam, matrix.upper[last] = 0;
        matrix.lower[last + 1] = 0, matrix.diagonal[last + 1] = 1;
        std::fill_n(corner.data(), x.sites, T(0));
        corner[0] = first, corner[last] = before;
    }

  public:
    DFStatus status = DF_OK;

    SlopeSystem(const Partition<T>& x, const Ends<T>& ends)
        : x(x), ends(ends), matrix(x.sites), corner(ends.periodic() ? x.sites : 1) {
        if (!matrix || !corner) {
            status = DF_NO_MEMORY;
            return;
        }
        const std::int64_t last = x.cells();
        for (std::int64_t i = 1; i < last; ++i) {
            matrix.lower[i] = x.width(i);
            matrix.diagonal[i] = 2 * x.span(i - 1, i + 1);
            matrix.upper[i] = x.width(i - 1);
        }
        if (ends.periodic()) {
            periodic_rows();
        } else {
            const bool inner = x.cells() > 1;
            end_row(ends.left, inner ? x.width(1) : 0, inner ? x.span(0, 2) : 0, matrix.diagonal[0], matrix.upper[0]);
            end_row(ends.right, inner ? x.width(last - 2) : 0, inner ? x.span(last - 2, last) : 0,
                    matrix.diagonal[last], matrix.lower[last]);
        }
        if (!matrix.factor()) {
            status = DF_SOLVER_FAILED;
        } else if (ends.periodic()) {
            matrix.template solve<1>(corner.data());
            corner_factor = 1 / (1 + corner[last - 1] + corner[0]);
        }
    }

    // The right side of an end's row. Chords are slopes from value to value, `outward` is -1 at the left end, else 1.
    static T end_value(End<T> end, T width, T chord, T next_width, T next_chord, T outward) {
        switch (end.condition) {
            case Condition::first_derivative:
                return end.value;
            case Condition::second_derivative:
                return 3 * chord + outward * T(0.5) * width * end.value;
            default: {  // not a knot
                const T both = width + next_width;
                return ((width + 2 * both) * chord * next_width + width * width * next_chord) / both;
            }
        }
    }

    // The slopes of W functions, whose chords stand in `slopes` at first: element i W + k is that of cell i, function
    // k.
    template <int W> void solve(T* slopes) const {
        const std::int64_t last = x.cells();
        T before[W], first[W];  // the chord at the left of the row, which the row's own value replaces
        for (int k = 0; k < W; ++k) {
            const T* chord = slopes + k;
            const std::int64_t end = last - 1, next = std::max<std::int64_t>(end - 1, 0),
                               second = std::min<std::int64_t>(1, end);
            before[k] = chord[0];
            if (ends.periodic()) {
                first[k] = 3 * (x.width(end) * chord[0] + x.width(0) * chord[end * W]);
                slopes[last * W + k] = 0;
            } else {
                first[k] = end_value(ends.left, x.width(0), chord[0], x.width(second), chord[second * W], T(-1));
                slopes[last * W + k] =
                    end_value(ends.right, x.width(end), chord[end * W], x.width(next), chord[next * W], T(1));
            }
        }
        for (std::int64_t i = 1; i < last; ++i) {
            const T left_width = x.width(i - 1), right_width = x.width(i);
            for (int k = 0; k < W; ++k) {
                const T chord = slopes[i * W + k];
                slopes[i * W + k] = 3 * (right_width * before[k] + left_width * chord);
                before[k] = chord;
            }
        }
        std::copy_n(first, W, slopes);
        matrix.template solve<W>(slopes);
        if (!ends.periodic()) return;
        for (int k = 0; k < W; ++k) {
            const T excess = corner_factor * (slopes[k] + slopes[(last - 1) * W + k]);
            for (std::int64_t i = 0; i < last; ++i) slopes[i * W + k] -= excess * corner[i];
            slopes[last * W + k] = slopes[k];
        }
    }
};

// W functions from number `first` on: their slopes from `solve`, then their cells.
template <int W, class T, class Solve>
void construct(const DFTask& task, const Partition<T>& x, std::int64_t first, T* slopes, const Solve& solve) {
    for (int k = 0; k < W; ++k) {
        const Values<T> y(task, first + k);
        for (std::int64_t i = 0; i < x.cells(); ++i) slopes[i * W + k] = (y[i + 1] - y[i]) * x.inverse_width(i);
    }
    solve(slopes);
    for (int k = 0; k < W; ++k) {
        const Values<T> y(task, first + k);
        T* c = coefficients<T>(task, first + k);
        for (std::int64_t i = 0; i < x.cells(); ++i, c += 4) {
            const T inverse = x.inverse_width(i), chord = (y[i + 1] - y[i]) * inverse;
            const T left = slopes[i * W + k], right = slopes[(i + 1) * W + k];
            const Cubic<T> cell(chord, left, right, inverse);
            c[0] = y[i], c[1] = left, c[2] = cell.quadratic, c[3] = cell.cubic;
        }
    }
}

// Two and three sites where the conditions leave no system to solve: slopes in closed form from the chords.
template <class T> void few_sites(const Partition<T>& x, const Ends<T>& ends, T* slopes) {
    if (x.sites == 2) {
        slopes[0] = slopes[1] = 0;  // periodic
        return;
    }
    const T left = x.width(0), right = x.width(1), left_chord = slopes[0], right_chord = slopes[1];
    if (ends.periodic()) {
        slopes[0] = slopes[1] = slopes[2] = (right * left_chord + left * right_chord) / x.span(0, 2);
    } else {
        slopes[0] = end_slope<T>(ends.left, {left, right, left_chord, right_chord, 0, -1});
        slopes[1] = 0;
        slopes[2] = end_slope<T>(ends.right, {right, left, right_chord, left_chord, 0, 1});
    }
}

template <class T> DFStatus natural(const DFTask* task, std::int64_t method, const ThreadServices* services) {
    const bool not_a_knot = task && task->bc_type == DF_BC_NOT_A_KNOT;
    if (DFStatus status =
            check(task, method, {.least_sites = not_a_knot ? 3 : 2, .coefficients = 4, .only_method_zero = true})) {
        return status;
    }
    const Partition<T> x(*task);
    const Ends<T> ends = df::ends<T>(*task);
    if ((ends.periodic() && x.sites < 4) || (not_a_knot && x.sites == 3)) {
        T slopes[3];
        for (std::int64_t f = 0; f < task->ny; ++f) {
            construct<1>(*task, x, f, slopes, [&](T* slopes) { few_sites(x, ends, slopes); });
        }
        return DF_OK;
    }
    if (ends.periodic()) {
        if (DFStatus status = check_periodic_values<T>(*task)) return status;
    }

    const SlopeSystem<T> system(x, ends);
    if (system.status) return system.status;

    constexpr int W = 8;  // functions solved side by side
    const std::int64_t groups = (task->ny + W - 1) / W, available = thread_count(services, groups);
    const bool worth_threads = x.sites >= 600 || (x.sites >= 300 && available >= 8);
    const std::int64_t threads = worth_threads ? available : 1;
    const Scratch<T> slopes(threads * x.sites * std::min<std::int64_t>(W, task->ny));
    if (!slopes) return DF_NO_MEMORY;
    for_each_item(services, groups, threads, [&](std::int64_t group, std::int64_t worker) {
        const std::int64_t first = group * W, last = std::min(first + W, task->ny);
        T* own = slopes.data() + worker * x.sites * std::min<std::int64_t>(W, task->ny);
        if (last - first == W) return construct<W>(*task, x, first, own, [&](T* s) { system.template solve<W>(s); });
        for (std::int64_t f = first; f < last; ++f) {
            construct<1>(*task, x, f, own, [&](T* s) { system.template solve<1>(s); });
        }
    });
    return DF_OK;
}

}  // namespace
}  // namespace df

DF_CONSTRUCTION(NaturalCubicSpline, df::natural)
