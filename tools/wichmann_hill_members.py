#!/usr/bin/env python3
"""Writes src/zeb/rng/brng/wichmann_hill.inc: the moduli and multipliers of the WH generators.

A member takes the next primes downwards whose (m - 1) / 2 have no common factor, so that its period is as long as can
be. The multiplier of each is its largest primitive root from 112 to 127 that the member does not use yet.
"""
import functools
import math
import pathlib

MEMBERS = 273
LOWEST, HIGHEST = 16718909, 16776971
# These members have primes of their own; the others share out the rest.
CHOSEN = {
    0: (16770647, 16770643, 16770623, 16770617), 1: (16770311, 16770283, 16770263, 16770209),
    2: (16769807, 16769771, 16769749, 16769663), 3: (16769591, 16769537, 16769479, 16769387),
    46: (16776971, 16776967, 16776899, 16776869), 133: (16718987, 16718983, 16718963, 16718909),
    136: (16758587, 16758571, 16758563, 16758527), 271: (16766831, 16766803, 16766459, 16766429),
    272: (16766363, 16766359, 16766327, 16766231),
}
SMALL = [p for p in range(2, 4097) if all(p % q for q in range(2, math.isqrt(p) + 1))]


@functools.cache
def roots(p):
    """Primitive roots of the prime p, the largest first."""
    rest, factors = p - 1, []
    for q in SMALL:
        if rest % q == 0:
            factors.append(q)
            while rest % q == 0:
                rest //= q
    factors += [rest] if rest > 1 else []
    return [a for a in range(127, 111, -1) if all(pow(a, (p - 1) // q, p) != 1 for q in factors)]


def member(candidates):
    """Four (modulus, multiplier) pairs from the first candidates that go together."""
    pairs = []
    for p in candidates:
        free = [a for a in roots(p) if a not in [multiplier for _, multiplier in pairs]]
        if free and all(math.gcd((p - 1) // 2, (q - 1) // 2) == 1 for q, _ in pairs):
            pairs.append((p, free[0]))
            if len(pairs) == 4:
                return pairs


primes = [p for p in range(HIGHEST, LOWEST - 1, -1) if all(p % q for q in SMALL)]
members = {number: member(chosen) for number, chosen in CHOSEN.items()}
primes = [p for p in primes if not any(p in chosen for chosen in CHOSEN.values())]
for number in range(MEMBERS):
    if number not in members:
        members[number] = member(primes)
        primes = [p for p in primes if p not in dict(members[number])]

with open(pathlib.Path(__file__).resolve().parent.parent / "src/zeb/rng/brng/wichmann_hill.inc", "w") as file:
    file.write("// Made by tools/wichmann_hill_members.py.\n")
    for number in range(MEMBERS):
        file.write("{" + ", ".join(f"{{{m}, {a}}}" for m, a in members[number]) + "},\n")
