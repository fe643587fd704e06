// Cubic cells from the slopes at their ends, and the slopes at the two ends of a spline. Lengths enter as proportions
// only: a product of two of them may be too small for a number.
#pragma once
#include <algorithm>

#include "df/construct/construction.hpp"
#include "df/views.hpp"

namespace df {

// The coefficients of `count` cubics through the values at both ends of their cells, with the given slopes there. They
// are computed in arrays of their own first, in vectors, and then brought together.
template <class T> void store_cells(int count, const T* value, const T* slope, const T* inverse_width, T* c) {
    constexpr int BLOCK = 64;
    T quadratic[BLOCK], cubic[BLOCK];
    for (int start = 0; start < count; start += BLOCK) {
        const int size = std::min(BLOCK, count - start);
        for (int i = 0; i < size; ++i) {
            const T inverse = inverse_width[i], chord = (value[i + 1] - value[i]) * inverse;
            const T rise = chord - slope[i], bend = (slope[i + 1] - chord) - rise;
            quadratic[i] = (rise - bend) * inverse;
            cubic[i] = bend * inverse * inverse;
        }
        for (int i = 0; i < size; ++i) {
            c[4 * i] = value[i];
            c[4 * i + 1] = slope[i];
            c[4 * i + 2] = quadratic[i];
            c[4 * i + 3] = cubic[i];
        }
        value += size, slope += size, inverse_width += size, c += 4 * size;
    }
}

// The slope, at the site between two cells, of the parabola through it and its neighbours.
template <class T> T parabola_slope(T left_width, T left_chord, T right_width, T right_chord) {
    const T inverse = 1 / (left_width + right_width);
    return right_width * inverse * left_chord + left_width * inverse * right_chord;
}

// The surroundings of an end, seen from it: the two nearest cells, and the slope at the site between them.
template <class T> struct EndCells {
    T width, next_width, chord, next_chord, next_slope;
    T outward;  // -1 at the left end, 1 at the right end
};

// The slope at an end with the given condition. Periodic splines are the construction's own matter.
template <class T> T end_slope(End<T> end, EndCells<T> c) {
    switch (end.condition) {
        case Condition::first_derivative:
            return end.value;
        case Condition::second_derivative:
            return T(1.5) * c.chord - T(0.5) * c.next_slope + c.outward * T(0.25) * c.width * end.value;
        case Condition::not_a_knot: {
            // The cubic of the end cell, continued, passes through the third site.
            const T ratio = c.width / c.next_width;
            const T parabola = parabola_slope(c.width, c.chord, c.next_width, c.next_chord);
            return ratio * (parabola - c.next_slope) + 2 * c.chord - c.next_slope;
        }
        case Condition::none:
        case Condition::periodic:
            break;
    }
    return (3 * c.chord - c.next_chord) / 2;  // the slopes go on as they went
}

}  // namespace df
