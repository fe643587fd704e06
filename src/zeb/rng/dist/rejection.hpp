// Distributions by rejection. Every formula is computed for every candidate, and a choice between them takes the place
// of branches: vectors are faster than lists of the candidates that need one formula or another.
//
// The compiler makes vectors of loops that choose, but not of loops that convert to integers and back. -fopt-info-vec
// tells. Logarithms of 0 or less are slow: give candidates that don't need theirs another number.
#pragma once
#include "zeb/rng/dist/formula.hpp"

namespace zeb {

constexpr int CANDIDATES = 512;  // of one attempt, at most

// In the place of the uniform number that decides about a candidate, this lets it pass. Logarithms of 0 would be slow.
template <class T> constexpr T LEAST = T(1e-35);

// n uniform numbers of type U, at most two a candidate, as numbers of type T: a law that needs doubles for large
// parameters then still takes the same numbers of the stream.
template <class U, class T> std::int32_t uniform_as(StreamState* stream, std::int32_t n, T* u) {
    if constexpr (std::is_same_v<U, T>) return uniform(stream, n, u);
    U x[2 * CANDIDATES];
    const std::int32_t status = uniform(stream, n, x);
    if (status >= 0) std::copy_n(x, n, u);
    return status;
}

// Two uniform numbers for each of m candidates. Unless these are few, idle ones fill up the last vector, and m counts
// them too: what a loop does one by one takes longer.
template <class U, class T> std::int32_t uniform_pairs(StreamState* stream, int& m, T* u) {
    constexpr int LANES = 16, FEW = 4;
    const std::int32_t status = uniform_as<U>(stream, 2 * m, u);
    const int drawn = m;
    if (m >= FEW) m = (m + LANES - 1) / LANES * LANES;
    for (int i = 2 * drawn; i < 2 * m; ++i) u[i] = T(0.5);
    return status;
}

// attempt(m, x) makes m candidates from the stream's next numbers, negative ones where it rejects, and returns a
// status. There are never more candidates than results missing, so the results are those of one candidate after the
// other, however a request is cut. It comes by value: a choice between values that were captured becomes vectors only
// when they are the function's own.
template <class T, class Result, class Attempt> std::int32_t by_rejection(std::int32_t n, Result* r, Attempt attempt) {
    std::int32_t status = 0;
    for (std::int32_t done = 0; done < n;) {
        T x[CANDIDATES];
        const int m = std::min(n - done, CANDIDATES);
        if ((status = attempt(m, x)) < 0) return status;
#pragma GCC unroll 8  // a fifth of the time goes here
        for (int i = 0; i < m; ++i) {
            r[done] = Result(x[i]);
            done += x[i] >= 0;
        }
    }
    return status;
}

}  // namespace zeb
