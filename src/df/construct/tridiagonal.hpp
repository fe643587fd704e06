// Tridiagonal systems, solved by elimination without exchange of rows: those of splines are dominated by their
// diagonal.
#pragma once
#include <cmath>

#include "df/scratch.hpp"

namespace df {

// Row i reads lower[i] x[i - 1] + diagonal[i] x[i] + upper[i] x[i + 1] = b[i].
template <class T> class Tridiagonal {
    Scratch<T> memory;

  public:
    const std::int64_t rows;
    T *const lower, *const diagonal, *const upper;

    explicit Tridiagonal(std::int64_t rows)
        : memory(3 * rows), rows(rows), lower(memory.data()), diagonal(lower + rows), upper(diagonal + rows) {}
    explicit operator bool() const { return bool(memory); }

    // Turns the rows into what solve() needs. False when there is no unique solution.
    bool factor() {
        for (std::int64_t i = 0; i < rows; ++i) {
            if (i > 0) {
                lower[i] *= diagonal[i - 1];
                diagonal[i] = std::fma(-lower[i], upper[i - 1], diagonal[i]);
                upper[i - 1] *= diagonal[i - 1];
            }
            if (!(std::abs(diagonal[i]) > 0) || std::isinf(diagonal[i])) return false;
            diagonal[i] = 1 / diagonal[i];
        }
        return true;
    }

    // Replaces the right sides of W systems by their solutions. Element i W + k belongs to row i of system k.
    template <int W> void solve(T* b) const {
        for (std::int64_t i = 1; i < rows; ++i) {
            for (int k = 0; k < W; ++k) b[i * W + k] = std::fma(-lower[i], b[(i - 1) * W + k], b[i * W + k]);
        }
        const std::int64_t last = rows - 1;
        for (int k = 0; k < W; ++k) b[last * W + k] *= diagonal[last];
        for (std::int64_t i = last - 1; i >= 0; --i) {
            for (int k = 0; k < W; ++k) {
                b[i * W + k] = std::fma(-upper[i], b[(i + 1) * W + k], diagonal[i] * b[i * W + k]);
            }
        }
    }
};

}  // namespace df
