// Functions as a polynomial in each of a few cells: f(x) = value + d q(d), d = x - centre, or, where f(x) is close to
// x, d + d q(d). There are as many cells as a register has elements: a permutation of one register hides behind the
// multiplications, one of two registers doesn't.
#pragma once
#include "juv/math/fit.hpp"

namespace juv {

template <class T> inline constexpr int CELLS = 64 / sizeof(T);

template <class T, int N> struct Piecewise {
    T C, K;  // with C, q is a polynomial in d C / (x + K) instead
    std::array<T, CELLS<T>> centre{}, value{};
    std::array<std::array<T, CELLS<T>>, N> c{};

    // Cell i lies between edge(i) and edge(i + 1), and stands in place(i) of the tables. In the first `linear_cells`
    // f(x) is close to x.
    constexpr Piecewise(auto edge, auto place, int linear_cells, auto f, T C = 0, T K = 0, bool exact_at_0 = false)
        : C(C), K(K) {
        for (int cell = 0; cell < CELLS<T>; ++cell) {
            const double low = edge(cell), high = edge(cell + 1);
            if (low == high) break;
            const bool linear = cell < linear_cells;
            const int k = place(cell) & (CELLS<T> - 1);
            quad exact = 0;
            if (!linear) {
                centre[k] = exact_at_0 && low <= 0 ? 0 : find_centre(low, high, f, C != 0);
                exact = f(centre[k]);
                value[k] = T(exact);
            }
            const quad m = centre[k];
            auto variable = [=](quad x) { return double(C ? (x - m) * C / (x + K) : x - m); };
            const auto p = fit<T, N>(variable(low), variable(high), [=](quad v) {
                const quad x = C ? (v * K + m * C) / (C - v) : m + v;
                return (f(x) - exact) / (x - m) - linear;
            });
            for (int i = 0; i < N; ++i) c[i][k] = p[i];
        }
    }

  private:
    // Where f has nearly the harmonic mean of its values at the ends: so d q(d) is small beside f(x). Of some
    // neighbours it is the one whose value loses least as a number of type T: it needs no second part. For tails the
    // slope counts, too, which is the first coefficient. The others keep their bits, since random numbers are made of
    // them.
    static constexpr T find_centre(double low, double high, auto f, bool is_tail) {
        double middle = low;
        const quad a = f(low), b = f(high), mean = 2 * a * b / (a + b);
        for (double step = (high - low) / 2; step > (high - low) / 200; step /= 2) {
            if ((f(middle + step) < mean) == (a < b)) middle += step;
        }
        auto lost = [](quad x) { return x < T(x) ? T(x) - x : x - T(x); };
        T best = 0;
        quad least = 1;
        for (int n = 0; n < (is_tail ? 64 : 24); ++n) {
            constexpr quad STEP = 0x1p-36;
            const T x = T(float(middle + (high - low) * n / 2048));
            quad error = lost(f(x));
            if (error >= least) continue;  // as most do, which spares the compiler much
            if (is_tail) error += lost((f(x + STEP) - f(x - STEP)) / (2 * STEP)) * (high - low) / 2;
            if (error < least) least = error, best = x;
        }
        return best;
    }
};

// Places of cells in their order.
inline constexpr auto IN_ORDER = [](int i) { return i; };

// `distance` makes d of a centre.
template <class V, class P>
V evaluate(const P& pieces, typename V::integer cell, typename V::mask linear, auto distance) {
    const V d = distance(lookup(pieces.centre, cell));
    return fma(d, horner(pieces.c, cell, d), select(linear, d, lookup(pieces.value, cell)));
}

}  // namespace juv
