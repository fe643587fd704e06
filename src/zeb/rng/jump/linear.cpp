// The jump of a linear generator: k steps T^k equal R(T), where R is x^k modulo the characteristic polynomial of T. The
// generator's state is only touched through its callbacks.
#include <wex/zeb.h>

#include "common/scratch.hpp"

namespace {

struct Generator {
    StreamState* stream;
    SkipAheadAddFn add;
    SkipAheadCopyFn copy;
    SkipAheadStepFn step;
    SkipAheadStoreFn store;
    SkipAheadShortFn shortSkip;
};

// Horner's rule, R(T) s = T(... T(T(s) + r s) + r' s ...), for BITS coefficients of R at a time. More than one pays
// when R has many terms.
template <int BITS>
std::int32_t skip_ahead(const Generator& g, std::uint64_t nskip, std::int32_t nwords, std::int32_t degree,
                        std::int32_t stateSize, std::int32_t nterms, const std::int32_t* terms) {
    std::uint32_t extra = 0;
    if (nskip == 0 || !g.shortSkip(g.stream, &nskip, &extra)) return ZEB_OK;

    const wex::Scratch<std::uint32_t> remainder(2 * std::int64_t(nwords));
    const wex::Scratch<char> memory(std::int64_t(stateSize) << BITS);
    if (!remainder || !memory || __zebPolyRem(std::int64_t(nskip), degree, nterms, terms, nwords, remainder.data()))
        return ZEB_NO_MEMORY;
    auto coefficients = [&](int i) { return int(remainder[i / 32] >> i % 32 & ((1 << BITS) - 1)); };
    auto state = [&](int m) { return reinterpret_cast<StreamState*>(&memory[std::int64_t(m) * stateSize]); };

    // State m is M(T) s, where the bits of m are the coefficients of M.
    g.copy(state(1), g.stream, 0);
    for (int m = 2; m < 1 << BITS; ++m) {
        g.copy(state(m), state(m / 2), 0);
        g.step(state(m));
        if (m % 2) g.add(state(m), g.stream, 0);
    }

    StreamState* const result = state(0);
    int i = (degree - 1) / BITS * BITS;
    while (i > 0 && !coefficients(i)) i -= BITS;
    if (const int m = coefficients(i)) {
        g.copy(result, state(m), 0);
    } else {  // R = 0, as that of a power of x modulo a lower one: the state s + s, in which all bits are 0
        g.copy(result, state(1), 0);
        g.add(result, state(1), 0);
    }
    while ((i -= BITS) >= 0) {
        for (int j = 0; j < BITS; ++j) g.step(result);
        if (const int m = coefficients(i)) g.add(result, state(m), 0);
    }
    g.store(g.stream, result, extra);
    return ZEB_OK;
}

}  // namespace

std::int32_t __zeb_SkipAheadHorner(StreamState* stream, SkipAheadZeroFn, SkipAheadAddFn add, SkipAheadCopyFn copy,
                                   SkipAheadStepFn step, SkipAheadStoreFn store, SkipAheadShortFn shortSkip,
                                   std::uint64_t nskip, std::int32_t nwords, std::int32_t degree,
                                   std::int32_t stateSize, std::int32_t nterms, const std::int32_t* terms) {
    return skip_ahead<1>({stream, add, copy, step, store, shortSkip}, nskip, nwords, degree, stateSize, nterms, terms);
}

std::int32_t __zeb_SkipAheadSWin(StreamState* stream, SkipAheadZeroFn, SkipAheadAddFn add, SkipAheadCopyFn copy,
                                 SkipAheadStepFn step, SkipAheadStoreFn store, SkipAheadShortFn shortSkip,
                                 std::uint64_t nskip, std::int32_t nwords, std::int32_t degree, std::int32_t stateSize,
                                 std::int32_t nterms, const std::int32_t* terms) {
    return skip_ahead<4>({stream, add, copy, step, store, shortSkip}, nskip, nwords, degree, stateSize, nterms, terms);
}
