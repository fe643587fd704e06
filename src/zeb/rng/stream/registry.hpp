// Looking generators up.
#pragma once
#include <wex/zeb.h>

#include <cstdint>

namespace zeb {

// The built-in generators by their place in the registry.
enum Generator {
    MCG31M1,
    R250,
    MRG32K3A,
    MCG59,
    WH,
    SOBOL,
    NIEDERR,
    MT19937,
    MT2203,
    INTEGER_SOURCE,
    DOUBLE_SOURCE,
    SINGLE_SOURCE,
    SFMT19937,
    HARDWARE,
    ARS5,
    PHILOX4X32X10,
    BUILT_IN_COUNT
};

// The first generators by the ids of the older numbering, which has one id for each member of the WH family.
constexpr BrngId OLD_WH = 4, OLD_SOBOL = 277, OLD_NIEDERR = 278;

constexpr BrngId id_of(Generator generator) { return (generator + 1) << 20; }

// An id taken apart. Both numberings give the same generator and member.
struct GeneratorId {
    const BrngProperties* table;
    std::int32_t index, member;

    explicit GeneratorId(BrngId id) { table = __zebGetBrngBaseOffset(id, &index, &member); }
    bool valid() const { return __zebIsBrngValid(table, index, member) == ZEB_OK; }
    const BrngProperties& properties() const { return table[index]; }
    // The place in __RegBrngsNew.
    int generator() const { return table == __RegBrngs && index > WH ? index - OLD_SOBOL + SOBOL : index; }
    bool is_source() const { return generator() >= INTEGER_SOURCE && generator() <= SINGLE_SOURCE; }
};

// Whether the generator can go on from a state that comes from outside the process. For generators that callers added,
// nobody knows.
bool has_valid_state(const StreamState& stream);

}  // namespace zeb
