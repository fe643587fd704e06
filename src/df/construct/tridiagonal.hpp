// Tridiagonal systems, solved by elimination without exchange of rows: those of splines are dominated by their
// diagonal.
#pragma once
#include <cmath>
#include <limits>

#include "common/scratch.hpp"

namespace df {

// Row i reads lower[i] x[i - 1] + diagonal[i] x[i] + upper[i] x[i + 1] = b[i].
template <class T> class Tridiagonal {
    wex::Scratch<T> memory;

  public:
    const std::int64_t rows;
    T *const lower, *const diagonal, *const upper;

    explicit Tridiagonal(std::int64_t rows)
        : memory(3 * rows), rows(rows), lower(memory.data()), diagonal(lower + rows), upper(diagonal + rows) {}
    explicit operator bool() const { return bool(memory); }

    // Turns the rows into what solve() needs. False when there is no unique solution.
    bool factor() {
        T inverse = 0, above = 0;  // of the row before: 1 / its diagonal, its upper element
        bool solvable = true;
        lower[0] = 0;
        for (std::int64_t i = 0; i < rows; ++i) {
            const T below = lower[i] * inverse, pivot = std::fma(-below, above, diagonal[i]);
            solvable &= std::abs(pivot) > 0 && std::abs(pivot) < std::numeric_limits<T>::infinity();
            above = upper[i];
            inverse = 1 / pivot;
            lower[i] = below;
            diagonal[i] = inverse;
            upper[i] = above * inverse;
        }
        return solvable;
    }

    // Replaces the right sides of W systems by their solutions. Element i W + k belongs to row i of system k.
    template <int W> void solve(T* b) const {
        for (std::int64_t i = 1; i < rows; ++i) {
            const T below = -lower[i];
            T* row = b + i * W;
            for (int k = 0; k < W; ++k) row[k] = std::fma(below, row[k - W], row[k]);
        }
        T* last = b + (rows - 1) * W;
        for (int k = 0; k < W; ++k) last[k] *= diagonal[rows - 1];
        for (std::int64_t i = rows - 2; i >= 0; --i) {
            const T inverse = diagonal[i], above = -upper[i];
            T* row = b + i * W;
            for (int k = 0; k < W; ++k) row[k] = std::fma(above, row[k + W], inverse * row[k]);
        }
    }
};

}  // namespace df
