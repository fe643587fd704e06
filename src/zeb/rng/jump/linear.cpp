// The jump of a linear generator: k steps T^k equal R(T), where R is x^k modulo the characteristic polynomial of T. The
// generator's state is only touched through its callbacks. Both forms give the same state.
#include <wex/zeb.h>

#include "common/scratch.hpp"

namespace {

struct Generator {
    StreamState* stream;
    SkipAheadZeroFn zero;
    SkipAheadAddFn add;
    SkipAheadCopyFn copy;
    SkipAheadStepFn step;
    SkipAheadStoreFn store;
    std::int32_t stateSize;
};

// `count` states of a generator, released at the end of the scope.
class States {
    wex::Scratch<char> memory;
    std::int64_t size;

  public:
    States(const Generator& g, int count) : memory(std::int64_t(count) * g.stateSize), size(g.stateSize) {}
    explicit operator bool() const { return bool(memory); }
    StreamState* operator[](int i) const { return reinterpret_cast<StreamState*>(memory.data() + i * size); }
};

// R by its coefficients, 32 a word.
struct Polynomial {
    const std::uint32_t* words;
    int degree;

    Polynomial(const std::uint32_t* words, int bound) : words(words), degree(bound - 1) {
        while (!(*this)[degree]) --degree;
    }
    bool operator[](int i) const { return words[i / 32] >> i % 32 & 1; }
};

// R(T) s = T(... T(T(s) + r s) + r' s ...), one coefficient at a time.
bool horner(const Generator& g, const Polynomial& r, std::uint32_t extra) {
    const States state(g, 1);
    if (!state) return false;
    g.copy(state[0], g.stream, 0);
    for (int i = r.degree - 1; i >= 0; --i) {
        g.step(state[0]);
        if (r[i]) g.add(state[0], g.stream, 0);
    }
    g.store(g.stream, state[0], extra);
    return true;
}

// The same, eight coefficients at a time: one that is set, and the seven below it from a table.
bool windows(const Generator& g, const Polynomial& r, std::uint32_t extra) {
    constexpr int BITS = 7;
    const States table(g, 1 << BITS), states(g, 2);
    if (!table || !states) return false;

    // table[m] = (T^7 + the sum of T^j over the bits j of m) s
    StreamState *power = states[0], *result = states[1];
    g.copy(table[0], g.stream, 0);
    for (int i = 0; i < BITS; ++i) g.step(table[0]);
    g.copy(power, g.stream, 0);
    for (int j = 0; j < BITS; ++j, g.step(power)) {
        for (int m = 0; m < 1 << j; ++m) {
            g.copy(table[m | 1 << j], table[m], 0);
            g.add(table[m | 1 << j], power, 0);
        }
    }

    g.zero(result);
    int i = r.degree;
    while (i >= BITS) {
        if (!r[i]) {
            g.step(result);
            --i;
            continue;
        }
        int m = 0;
        for (int j = 1; j <= BITS; ++j) m = m << 1 | r[i - j];
        for (int j = 0; j <= BITS; ++j) g.step(result);
        g.add(result, table[m], 0);
        i -= BITS + 1;
    }
    for (; i >= 0; --i) {
        g.step(result);
        if (r[i]) g.add(result, g.stream, 0);
    }
    g.store(g.stream, result, extra);
    return true;
}

template <auto EVALUATE>
std::int32_t skip_ahead(const Generator& g, SkipAheadShortFn shortSkip, std::uint64_t nskip, std::int32_t nwords,
                        std::int32_t degree, std::int32_t nterms, const std::int32_t* terms) {
    std::uint32_t extra = 0;
    if (nskip == 0 || !shortSkip(g.stream, &nskip, &extra)) return ZEB_OK;
    const wex::Scratch<std::uint32_t> remainder(2 * std::int64_t(nwords));
    if (!remainder || __zebPolyRem(std::int64_t(nskip), degree, nterms, terms, nwords, remainder.data()))
        return ZEB_NO_MEMORY;
    return EVALUATE(g, Polynomial(remainder.data(), degree), extra) ? ZEB_OK : ZEB_NO_MEMORY;
}

}  // namespace

std::int32_t __zeb_SkipAheadHorner(StreamState* stream, SkipAheadZeroFn zero, SkipAheadAddFn add, SkipAheadCopyFn copy,
                                   SkipAheadStepFn step, SkipAheadStoreFn store, SkipAheadShortFn shortSkip,
                                   std::uint64_t nskip, std::int32_t nwords, std::int32_t degree,
                                   std::int32_t stateSize, std::int32_t nterms, const std::int32_t* terms) {
    return skip_ahead<horner>({stream, zero, add, copy, step, store, stateSize}, shortSkip, nskip, nwords, degree,
                              nterms, terms);
}

std::int32_t __zeb_SkipAheadSWin(StreamState* stream, SkipAheadZeroFn zero, SkipAheadAddFn add, SkipAheadCopyFn copy,
                                 SkipAheadStepFn step, SkipAheadStoreFn store, SkipAheadShortFn shortSkip,
                                 std::uint64_t nskip, std::int32_t nwords, std::int32_t degree, std::int32_t stateSize,
                                 std::int32_t nterms, const std::int32_t* terms) {
    return skip_ahead<windows>({stream, zero, add, copy, step, store, stateSize}, shortSkip, nskip, nwords, degree,
                               nterms, terms);
}
