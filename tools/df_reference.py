#!/usr/bin/python3
"""Prints tests/df/reference.inc: spline coefficients computed with SciPy (Debian's python3-scipy).

Every spline goes through the same values, which the first two lines give. A row is
{construction, type, bc_type, {bc}, {ic}, {coefficients cell by cell}}.
"""
import numpy as np
from scipy.interpolate import Akima1DInterpolator, CubicHermiteSpline, CubicSpline, PPoly, make_interp_spline

x = np.array([0.0, 0.7, 1.5, 2.0, 3.1, 4.0, 5.2, 6.0])
y = np.array([1.0, 2.5, 2.0, -1.0, 0.5, 3.0, 2.75, 1.0])  # ends where it begins, for periodic splines


def numbers(values):
    return "{" + ", ".join(repr(float(v)) for v in values) + "}"


def row(name, spline, bc_type, bc=(), ic=(), spline_type=0):
    # SciPy has the highest power first, and its pieces may begin beside the site that the library counts from.
    coefficients = spline if isinstance(spline, np.ndarray) else spline.c[::-1].T.ravel()
    print(f"{{{name}, {spline_type}, {bc_type}, {numbers(bc)}, {numbers(ic)},\n {numbers(coefficients)}}},")


def natural(bc_type, ends, bc=()):
    row("NATURAL", CubicSpline(x, y, bc_type=ends), bc_type, bc)


print("// Made by tools/df_reference.py.")
print(f"const std::vector<double> X = {numbers(x)};")
print(f"const std::vector<double> Y = {numbers(y)};")
print("const std::vector<Reference> REFERENCES = {")
natural(1, "not-a-knot")
natural(2, "natural")
natural(12, ((1, 0.5), (1, -2.0)), (0.5, -2.0))
natural(36, ((1, 0.5), (2, 3.0)), (0.5, 3.0))
natural(24, ((2, 0.5), (1, -2.0)), (0.5, -2.0))
natural(48, ((2, 0.5), (2, 3.0)), (0.5, 3.0))
natural(64, "periodic", (0,))
row("AKIMA", Akima1DInterpolator(x, y), 0)
slopes = np.gradient(y, x, edge_order=2)  # the parabola through three neighbours, at the ends too
row("BESSEL", CubicHermiteSpline(x, y, slopes), 1)
given = np.cos(x)
row("HERMITE", CubicHermiteSpline(x, y, given), 12, (given[0], given[-1]), given[1:-1])

# The quadratic spline with knots: one piece a site, in powers of the distance from that site.
knots = np.concatenate([[x[0]], x[:-1] + np.diff(x) * [0.3, 0.6, 0.5, 0.4, 0.7, 0.5, 0.2], [x[-1]]])
for bc_type, orders in ((12, (1, 1)), (36, (1, 2)), (24, (2, 1)), (48, (2, 2))):
    t = np.concatenate([[x[0]] * 2, knots, [x[-1]] * 2])
    spline = make_interp_spline(x, y, k=2, t=t, bc_type=([(orders[0], 0.5)], [(orders[1], -2.0)]))
    pieces = PPoly.from_spline(spline)
    second = [pieces.derivative(2)((a + b) / 2) / 2 for a, b in zip(knots, knots[1:])]
    row("QUADRATIC", np.column_stack([y, spline.derivative()(x), second]).ravel(), bc_type, (0.5, -2.0), knots, 1)
print("};")
