// The registry of generators: 16 built-in ones, and room for those that callers add.
#include "zeb/rng/stream/registry.hpp"

#include <algorithm>
#include <atomic>
#include <iterator>

namespace zeb {
namespace {
constexpr int OLD_WH = 4, OLD_SOBOL = 277, OLD_NIEDERR = 278;  // ids of the older numbering
std::uint32_t RegisteredBrngCount = BUILT_IN_COUNT;
}  // namespace
}  // namespace zeb

using namespace zeb;

#define OPERATIONS(NAME) 0, __zebBRng##NAME##InitStream, __zebsBRng##NAME, __zebdBRng##NAME, __zebiBRng##NAME
constinit BrngProperties __RegBrngsNew[512] = {
    {24, 1, 0, 4, 31, OPERATIONS(MCG31M1)},
    {1024, 252, 1, 4, 32, OPERATIONS(R250)},
    {40, 6, 1, 4, 32, OPERATIONS(MRG32K3A)},
    {32, 1, 0, 8, 59, OPERATIONS(MCG59)},
    {48, 4, 1, 16, 24, OPERATIONS(WH)},
    {11712, 2604, 0, 4, 32, OPERATIONS(Sobol)},
    {84288, 10498, 0, 4, 32, OPERATIONS(Niederr)},
    {2520, 625, 1, 4, 32, OPERATIONS(MT19937)},
    {312, 70, 1, 4, 32, OPERATIONS(MT2203)},
    {},
    {},
    {},
    {2536, 625, 1, 4, 32, OPERATIONS(SFMT19937)},
    {24, 1, 1, 4, 32, OPERATIONS(TRNG)},
    {72, 8, 1, 4, 32, OPERATIONS(ARS5)},
    {64, 8, 1, 4, 32, OPERATIONS(PHILOX4X32X10)},
};
#undef OPERATIONS

static std::int32_t BrngMemberCounts[std::size(__RegBrngsNew)] = {1, 1, 1, 1, 273, 1, 1, 1, 6024, 0, 0, 0, 1, 1, 1, 1};

BrngProperties __RegBrngs[521];

[[gnu::constructor]] static void fill_older_numbering() {
    std::copy_n(__RegBrngsNew, OLD_WH, __RegBrngs);
    std::fill(__RegBrngs + OLD_WH, __RegBrngs + OLD_SOBOL, __RegBrngsNew[WH]);
    __RegBrngs[OLD_SOBOL] = __RegBrngsNew[SOBOL];
    __RegBrngs[OLD_NIEDERR] = __RegBrngsNew[NIEDERR];
}

const BrngProperties* __zebGetBrngBaseOffset(BrngId id, std::int32_t* index, std::int32_t* member) {
    if (id >= 0x100000) {
        *index = (id >> 20) - 1;
        *member = id & 0xFFFFF;
        return __RegBrngsNew;
    }
    const bool wh = id >= OLD_WH && id < OLD_SOBOL;
    *index = wh ? OLD_WH : id;
    *member = wh ? id - OLD_WH : 0;
    return __RegBrngs;
}

std::int32_t __zebIsBrngValid(const BrngProperties* table, std::int32_t index, std::int32_t member) {
    const bool valid = table == __RegBrngs ? index >= 0 && index <= OLD_NIEDERR
                                           : index >= 0 && index < __zebGetNumRegBrngs() && member >= 0 &&
                                                 member < BrngMemberCounts[index];
    return valid ? ZEB_OK : ZEB_BAD_GENERATOR;
}

std::int32_t __zebRegisterBrng(const BrngProperties* props) {
    if (props->StateSize < std::int32_t(sizeof(StreamState))) return ZEB_BAD_STATE_SIZE;
    if (props->OutWordBytes != 4 && props->OutWordBytes != 8 && props->OutWordBytes != 16) return ZEB_BAD_WORD_SIZE;
    if (props->SeedCount < 1) return ZEB_BAD_SEED_COUNT;
    if (props->OutBits < 1) return ZEB_BAD_BITS;
    if (!props->dBRng || !props->sBRng || !props->iBRng || !props->InitStream) return ZEB_NULL_POINTER;
    const std::int32_t index = __zebGetNumRegBrngs();
    if (index == std::ssize(__RegBrngsNew)) return ZEB_NO_MEMORY;
    __RegBrngsNew[index] = *props;
    BrngMemberCounts[index] = 1;
    std::atomic_ref(RegisteredBrngCount).store(index + 1, std::memory_order_release);
    return (index + 1) << 20;
}

std::int32_t __zebGetBrngProperties(BrngId id, BrngProperties* out) {
    const GeneratorId generator(id);
    if (!generator.valid()) return ZEB_BAD_GENERATOR;
    *out = generator.properties();
    return ZEB_OK;
}

std::int32_t __zebGetNumRegBrngs() {
    return std::int32_t(std::atomic_ref(RegisteredBrngCount).load(std::memory_order_acquire));
}
