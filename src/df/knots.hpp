// Where the pieces of a quadratic spline with knots meet: one knot between each two neighbouring sites.
#pragma once
#include <cmath>

#include "df/views.hpp"

namespace df {

template <class T> class Knots {
    const Partition<T>& x;
    const T* ic;
    bool uniform;

  public:
    Knots(const DFTask& task, const Partition<T>& x)
        : x(x),
          ic(static_cast<const T*>(task.ic)),
          uniform((task.ic_type & DF_IC_UNIFORM_KNOTS) == DF_IC_UNIFORM_KNOTS) {}

    // The knot between the sites i - 1 and i, 1 <= i < nx: listed, on a grid from ic[0] to ic[1], or halfway. A grid of
    // one knot is ic[1].
    T operator[](std::int64_t i) const {
        if (!ic) return T(0.5) * (x[i - 1] + x[i]);
        if (!uniform) return ic[i];
        return i == x.sites - 1 ? ic[1] : ic[0] + T(i - 1) * ((ic[1] - ic[0]) / T(x.sites - 2));
    }

    // Whether each knot lies between its sites, and a list begins and ends with the partition. Of a uniform partition
    // rounding is forgiven; the last knot may also be the last site as the step gives it, however far off that is.
    bool valid() const {
        if (!ic) return true;
        if (!uniform) {
            const T tolerance = x.uniform ? SITE_ROUNDING<T> : T(0);
            auto meets = [&](T knot, T site) { return std::abs(knot - site) <= tolerance; };
            if (!meets(ic[0], x.first()) || !(meets(ic[x.sites], x.last()) || is_computed_end(ic[x.sites])))
                return false;
        }
        for (std::int64_t i = 1; i < x.sites; ++i) {
            const T knot = (*this)[i];
            if (!(x[i - 1] < knot && knot < x[i])) return false;
        }
        return true;
    }

  private:
    // The last site as the step gives it. The caller's compiler rounds that once or twice.
    bool is_computed_end(T knot) const {
        const T step = x.width(0), steps = T(x.cells());
        return x.uniform && (knot == x.first() + steps * step || knot == std::fma(steps, step, x.first()));
    }
};

}  // namespace df
