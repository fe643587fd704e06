// Normal numbers in pairs, as the coordinates of points in the plane: one uniform number gives the radius, another one
// the angle.
#pragma once
#include <numbers>

#include "zeb/rng/dist/vector_math.hpp"

namespace zeb {

template <class T> constexpr T TURN = 2 * std::numbers::pi_v<T>;

// sqrt(-2 ln x)
template <class T> void radius(int m, T* x) {
    Math<T>::ln(m, x, x);
    each(m, x, [](T l) { return std::sqrt(-(l + l)); });
}

// Finds m uniform numbers in r and m more in `sine`. The normal ones are r sine and r cosine.
template <class T> void polar(int m, T* r, T* sine, T* cosine) {
    each(m, sine, [](T u) { return u * TURN<T>; });
    radius(m, r);
    Math<T>::sincos(m, sine, sine, cosine);
}

}  // namespace zeb
