// A task's functions as pieces: whatever the kind of spline, each site belongs to a piece, and a piece is a polynomial
// in the distance from its origin. Step functions and look-up tables have pieces of a single coefficient, their values.
#pragma once
#include <algorithm>

#include "df/knots.hpp"

namespace df {

enum class SplineClass { polynomial, quadratic_with_knots, step_right, step_left, lookup, callbacks_only };

// DF_BAD_TYPE when the task's order and type name no spline; `all_callbacks` may then do without one.
DFStatus classify(const DFTask& task, bool all_callbacks, SplineClass& spline_class);

template <class T> class Spline {
    const DFTask& task;

  public:
    const Partition<T> x;
    const SplineClass kind;
    const std::int64_t order;  // coefficients a piece

  private:
    const Knots<T> knots;

  public:
    Spline(const DFTask& task, SplineClass kind)
        : task(task), x(task), kind(kind), order(has_coefficients() ? task.order : 1), knots(task, x) {}

    bool has_coefficients() const {
        return kind == SplineClass::polynomial || kind == SplineClass::quadratic_with_knots;
    }
    // Whether everything is there that evaluation reads.
    DFStatus check() const {
        if (kind == SplineClass::callbacks_only) return DF_OK;
        const bool coefficients = has_coefficients();
        const std::int64_t pointers = !coefficients && values_by_site(task) ? 1 : task.ny;
        const void* const* all = coefficients ? task.coefficients : task.y;
        for (std::int64_t f = 0; f < pointers; ++f) {
            if (!all || !all[f]) return coefficients ? DF_BAD_COEFFICIENTS : DF_BAD_Y;
        }
        return DF_OK;
    }

    // The piece of a site in the given cell. Beyond the ends the outermost pieces go on.
    std::int64_t piece(T site, std::int64_t cell) const {
        const std::int64_t last_cell = x.cells() - 1, own = std::clamp<std::int64_t>(cell - 1, 0, last_cell);
        switch (kind) {
            case SplineClass::quadratic_with_knots:
                return own + !(site < knots[own + 1]);
            case SplineClass::step_right:
                return own + (site > x[own]);  // x[own] itself ends the cell before
            case SplineClass::step_left:
                return site >= x.last() ? x.cells() : own;
            default:
                return own;
        }
    }
    T origin(std::int64_t piece) const { return x[piece]; }
    // Where a piece after the first one begins.
    T begin(std::int64_t piece) const {
        return kind == SplineClass::quadratic_with_knots ? knots[piece]
               : kind == SplineClass::step_right         ? x[piece - 1]
                                                         : x[piece];
    }

    // The coefficients of function f: those of piece p begin at element p * stride.
    struct Pieces {
        const T* first;
        std::int64_t stride;
        const T* operator[](std::int64_t piece) const { return first + piece * stride; }
    };
    Pieces pieces(std::int64_t f) const {
        if (has_coefficients()) return {coefficients<T>(task, f), order};
        const Values<T> y(task, f);
        return {y.first, y.stride};
    }

    // The integral of function f from `low` in piece `first` to `high` in piece `last`, `low` <= `high`.
    T integral(std::int64_t f, T low, std::int64_t first, T high, std::int64_t last) const {
        const Pieces c = pieces(f);
        auto part = [&](std::int64_t piece, T from, T to) {
            return polynomial_integral(c[piece], from - origin(piece), to - origin(piece)) * (to - from);
        };
        if (first >= last) return part(last, low, high);
        double sum = part(first, low, begin(first + 1));
        for (std::int64_t p = first + 1; p < last; ++p) sum += part(p, begin(p), begin(p + 1));
        return T(sum + part(last, begin(last), high));
    }

  private:
    // The mean of the polynomial c between u and v: each power t^i contributes the mean of the products u^j v^(i - j),
    // so that a short interval loses no digits.
    T polynomial_integral(const T* c, T u, T v) const {
        T mean = c[0], power = 1, products = 1;
        for (std::int64_t i = 1; i < order; ++i) {
            power *= u;
            products = std::fma(products, v, power);
            mean += c[i] / T(i + 1) * products;
        }
        return mean;
    }
};

}  // namespace df
