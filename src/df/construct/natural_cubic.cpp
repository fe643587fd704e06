// Natural cubic splines: the slopes at the sites make the second derivative continuous. They solve a tridiagonal
// system, the same for all functions, which are therefore solved side by side.
#include "df/construct/cubic_cells.hpp"
#include "df/construct/tridiagonal.hpp"
#include "df/threads.hpp"

namespace df {
namespace {

// The system for the slopes. An inner row weighs the slopes at a site and its neighbours with the widths between them.
// Only their proportions matter, so the weights of evenly spaced sites are 1, however wide the step.
template <class T> class SlopeSystem {
    const Partition<T>& x;
    const Ends<T> ends;
    const T* const weight;  // of the cells
    Tridiagonal<T> matrix;
    // A periodic spline has no end, so its matrix has two more corners. They are left out and made up for afterwards:
    // this is the solution for a right side of the corner weights.
    wex::Scratch<T> corner;
    T corner_factor = 0;

    // The cell next to an end cell; with a single cell, that one.
    std::int64_t beside(std::int64_t cell) const {
        return cell > 0 ? cell - 1 : std::min<std::int64_t>(1, x.cells() - 1);
    }

    // The row of an end: its elements for the slope there and for the one next to it.
    void end_row(End<T> end, std::int64_t cell, T& diagonal, T& next) const {
        switch (end.condition) {
            case Condition::first_derivative:
                diagonal = 1, next = 0;
                break;
            case Condition::second_derivative:
                diagonal = 2, next = 1;
                break;
            default:  // not a knot
                diagonal = weight[beside(cell)], next = weight[cell] + weight[beside(cell)];
                break;
        }
    }
    // Its right side. `outward` is -1 at the left end, 1 at the right one.
    template <int W> T end_value(End<T> end, std::int64_t cell, const T* chords, T outward) const {
        const T chord = chords[cell * W];
        switch (end.condition) {
            case Condition::first_derivative:
                return end.value;
            case Condition::second_derivative:
                return 3 * chord + outward * T(0.5) * x.width(cell) * end.value;
            default: {
                const T own = weight[cell], next = weight[beside(cell)], both = own + next;
                return ((own + 2 * both) * chord * next + own * own * chords[beside(cell) * W]) / both;
            }
        }
    }
    void periodic_rows() {
        const std::int64_t last = x.cells() - 1;
        const T first = weight[0], seam = weight[last], before = weight[last - 1];
        matrix.diagonal[0] = first + 2 * seam, matrix.upper[0] = seam;
        matrix.diagonal[last] = before + 2 * seam, matrix.upper[last] = 0;
        matrix.lower[last + 1] = 0, matrix.diagonal[last + 1] = 1;
        std::fill_n(corner.data(), x.sites, T(0));
        corner[0] = first, corner[last] = before;
    }

  public:
    DFStatus status = DF_OK;

    SlopeSystem(const Partition<T>& x, const T* weight, const Ends<T>& ends)
        : x(x), ends(ends), weight(weight), matrix(x.sites), corner(ends.periodic() ? x.sites : 1) {
        if (!matrix || !corner) {
            status = DF_NO_MEMORY;
            return;
        }
        const std::int64_t last = x.cells();
        for (std::int64_t i = 1; i < last; ++i) {
            matrix.lower[i] = weight[i];
            matrix.diagonal[i] = 2 * (weight[i - 1] + weight[i]);
            matrix.upper[i] = weight[i - 1];
        }
        if (ends.periodic()) {
            periodic_rows();
        } else {
            end_row(ends.left, 0, matrix.diagonal[0], matrix.upper[0]);
            end_row(ends.right, last - 1, matrix.diagonal[last], matrix.lower[last]);
        }
        if (!matrix.factor()) {
            status = DF_SOLVER_FAILED;
        } else if (ends.periodic()) {
            matrix.template solve<1>(corner.data());
            corner_factor = 1 / (1 + corner[last - 1] + corner[0]);
        }
    }

    // The slopes of W functions, whose chords stand in `slopes` at first: element i W + k is that of cell i, function
    // k.
    template <int W> void solve(T* slopes) const {
        const std::int64_t last = x.cells();
        T before[W], first[W];  // the chord at the left of the row, which the row's own value replaces
        for (int k = 0; k < W; ++k) {
            before[k] = slopes[k];
            if (ends.periodic()) {
                first[k] = 3 * (weight[last - 1] * slopes[k] + weight[0] * slopes[(last - 1) * W + k]);
                slopes[last * W + k] = 0;
            } else {
                first[k] = end_value<W>(ends.left, 0, slopes + k, T(-1));
                slopes[last * W + k] = end_value<W>(ends.right, last - 1, slopes + k, T(1));
            }
        }
        for (std::int64_t i = 1; i < last; ++i) {
            const T left_weight = weight[i - 1], right_weight = weight[i];
            for (int k = 0; k < W; ++k) {
                const T chord = slopes[i * W + k];
                slopes[i * W + k] = 3 * (right_weight * before[k] + left_weight * chord);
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

constexpr int BLOCK = 64;  // sites; small enough for the nearest cache with all functions solved side by side

// The cells of a block from the slopes, every W-th of `slopes`.
template <int W, class T>
void cells_of_block(int count, Values<T> y, std::int64_t start, const T* slopes, const T* inverse_width, T* c) {
    T slope[BLOCK + 1], value[BLOCK + 1], quadratic[BLOCK], cubic[BLOCK];
    for (int i = 0; i <= count; ++i) slope[i] = slopes[i * W];
    for (int i = 0; i <= count; ++i) value[i] = y[start + i];
    for (int i = 0; i < count; ++i) {
        const T chord = (value[i + 1] - value[i]) * inverse_width[i];
        const Cubic<T> cell(chord, slope[i], slope[i + 1], inverse_width[i]);
        quadratic[i] = cell.quadratic;
        cubic[i] = cell.cubic;
    }
    store_cells(count, value, slope, quadratic, cubic, c);
}

// `count` functions from number `first` on, at most W: their slopes from `solve`, then their cells. Block by block,
// each function in turn reads and writes its column of `slopes`. Idle columns begin as 0.
template <int W, class T, class Solve>
void construct(const DFTask& task, const T* inverse_width, std::int64_t first, int count, T* slopes,
               const Solve& solve) {
    const std::int64_t cells = task.nx - 1;
    if (count < W) std::fill_n(slopes, cells * W, T(0));
    for (std::int64_t start = 0; start < cells; start += BLOCK) {
        const std::int64_t end = std::min(start + BLOCK, cells);
        for (int k = 0; k < count; ++k) {
            const Values<T> y(task, first + k);
            for (std::int64_t i = start; i < end; ++i) slopes[i * W + k] = (y[i + 1] - y[i]) * inverse_width[i];
        }
    }
    solve(slopes);
    for (std::int64_t start = 0; start < cells; start += BLOCK) {
        const int size = int(std::min<std::int64_t>(BLOCK, cells - start));
        for (int k = 0; k < count; ++k) {
            cells_of_block<W>(size, Values<T>(task, first + k), start, slopes + start * W + k, inverse_width + start,
                              coefficients<T>(task, first + k) + 4 * start);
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

// All functions in groups of `together`, at most W, whose slopes stand in W columns.
template <int W, class T>
DFStatus construct_groups(const DFTask& task, const T* inverse_width, const SlopeSystem<T>& system,
                          std::int64_t together, const ThreadServices* services, std::int64_t threads) {
    const std::int64_t share = task.nx * W, groups = (task.ny + together - 1) / together;
    const wex::Scratch<T> slopes(threads * share);
    if (!slopes) return DF_NO_MEMORY;
    for_each_item(services, groups, threads, [&](std::int64_t group, std::int64_t worker) {
        const std::int64_t first = group * together;
        construct<W>(task, inverse_width, first, int(std::min(together, task.ny - first)),
                     slopes.data() + worker * share, [&](T* chords) { system.template solve<W>(chords); });
    });
    return DF_OK;
}

template <class T> DFStatus natural(const DFTask* task, std::int64_t method, const ThreadServices* services) {
    const bool not_a_knot = task && task->bc_type == DF_BC_NOT_A_KNOT;
    if (DFStatus status =
            check(task, method, {.least_sites = not_a_knot ? 3 : 2, .coefficients = 4, .only_method_zero = true})) {
        return status;
    }
    const Partition<T> x(*task);
    const Ends<T> ends = df::ends<T>(*task);
    const bool closed_form = (ends.periodic() && x.sites < 4) || (not_a_knot && x.sites == 3);
    if (ends.periodic() && !closed_form) {
        if (DFStatus status = check_periodic_values<T>(*task)) return status;
    }
    const wex::Scratch<T> weight(x.cells()), inverse_width(x.cells());
    if (!weight || !inverse_width) return DF_NO_MEMORY;
    x.widths(0, x.cells(), weight.data(), inverse_width.data());
    if (x.uniform) std::fill_n(weight.data(), x.cells(), T(1));
    if (closed_form) {
        T slopes[3];
        for (std::int64_t f = 0; f < task->ny; ++f) {
            construct<1>(*task, inverse_width.data(), f, 1, slopes, [&](T* slopes) { few_sites(x, ends, slopes); });
        }
        return DF_OK;
    }
    const SlopeSystem<T> system(x, weight.data(), ends);
    if (system.status) return system.status;

    const std::int64_t available = thread_count(services, task->ny);
    const bool worth_threads = x.sites >= 600 || (x.sites >= 300 && available >= 8);
    const std::int64_t threads = worth_threads ? available : 1;
    // Up to eight functions are solved side by side, fewer where that keeps more threads busy.
    const std::int64_t together = std::clamp<std::int64_t>((task->ny + threads - 1) / threads, 1, 8);
    const auto construct = together > 4   ? construct_groups<8, T>
                           : together > 2 ? construct_groups<4, T>
                           : together > 1 ? construct_groups<2, T>
                                          : construct_groups<1, T>;
    return construct(*task, inverse_width.data(), system, together, services, threads);
}

}  // namespace
}  // namespace df

DF_CONSTRUCTION(NaturalCubicSpline, df::natural)
