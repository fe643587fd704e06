#!/usr/bin/env python3
"""Writes src/zeb/rng/jump/*_polynomial.inc: the exponents in the characteristic polynomials of MT19937 and SFMT19937,
modulo which skip-ahead computes.

A bit of a generator's values follows no shorter recurrence than that of the polynomial, so the Berlekamp-Massey
algorithm finds it.
"""
import pathlib
import textwrap

FOLDER = pathlib.Path(__file__).resolve().parent.parent / "src/zeb/rng/jump"


def shortest_recurrence(bits):
    """The exponents in the characteristic polynomial. Polynomials are integers here, with a bit for each coefficient."""
    current = previous = 1
    length, gap, history = 0, 1, 0
    for n, bit in enumerate(bits):
        history = history << 1 | bit
        if (current & history).bit_count() % 2:
            if 2 * length <= n:
                current, previous = current ^ previous << gap, current
                length, gap = n + 1 - length, 0
            else:
                current ^= previous << gap
        gap += 1
    return sorted(length - i for i in range(length + 1) if current >> i & 1)


def mt19937(count):
    x = list(range(1, 625))
    while len(x) < 624 + count:
        y = x[-624] & 0x80000000 | x[-623] & 0x7FFFFFFF
        x.append(x[-227] ^ y >> 1 ^ (0x9908B0DF if y & 1 else 0))
    return [word & 1 for word in x[624:]]


def sfmt19937(count):
    """Blocks of 128 bits as integers. Shifts of 32-bit lanes are shifts of the block under a mask."""
    mask = 0xBFFFFFF6BFFAFFFFDDFECB7FDFFFFFEF & 0x001FFFFF001FFFFF001FFFFF001FFFFF
    lanes = 0xFFFC0000FFFC0000FFFC0000FFFC0000
    x = [k * 0x9E3779B97F4A7C15F39CC0605CEDC835 % 2**128 for k in range(1, 157)]
    while len(x) < 156 + count:
        a, b, c, d = x[-156], x[-34], x[-2], x[-1]
        x.append((a ^ a << 8 ^ b >> 11 & mask ^ c >> 8 ^ d << 18 & lanes) % 2**128)
    return [block & 1 for block in x[156:]]


for generator, degree in (mt19937, 19937), (sfmt19937, 19968):
    exponents = shortest_recurrence(generator(2 * degree))
    assert exponents[-1] == degree
    numbers = textwrap.fill(", ".join(map(str, exponents)), 120)
    (FOLDER / f"{generator.__name__}_polynomial.inc").write_text(
        f"// Made by tools/skip_ahead_polynomials.py.\n{numbers}\n")
