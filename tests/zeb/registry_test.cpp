// Generator ids and the registry.
#include <cstdint>
#include <limits>
#include <utility>

#include "zeb/stream.hpp"

namespace {

std::int32_t succeed(std::int32_t, StreamState*, std::int32_t, const std::uint32_t*) { return ZEB_OK; }
std::int32_t no_floats(StreamState*, std::int32_t, float*, float, float) { return ZEB_OK; }
std::int32_t no_doubles(StreamState*, std::int32_t, double*, double, double) { return ZEB_OK; }
std::int32_t no_words(StreamState*, std::int32_t, std::uint32_t*) { return ZEB_OK; }
constexpr BrngProperties EMPTY_GENERATOR = {20, 1, 0, 4, 32, 77, succeed, no_floats, no_doubles, no_words};

TEST(Registry, IdsOfBothNumberings) {
    BrngProperties old_one, new_one;
    for (auto [old_id, new_id] : {std::pair{0, ZEB_MCG31M1}, {3, ZEB_MCG59}}) {
        ASSERT_EQ(__zebGetBrngProperties(old_id, &old_one), ZEB_OK);
        ASSERT_EQ(__zebGetBrngProperties(new_id, &new_one), ZEB_OK);
        EXPECT_EQ(std::memcmp(&old_one, &new_one, sizeof old_one), 0);
    }
    for (BrngId id : {0x100001, 279, 281, 0xFFFFF, -1, std::numeric_limits<BrngId>::min(), 0x7FF00000})
        EXPECT_EQ(__zebGetBrngProperties(id, &old_one), ZEB_BAD_GENERATOR) << id;
}

TEST(Registry, FirstFailingCheckDecides) {
    struct Case {
        void (*spoil)(BrngProperties&);
        std::int32_t status;
    };
    BrngProperties record = EMPTY_GENERATOR;
    for (Case c : {Case{[](auto& r) { r.InitStream = nullptr; }, ZEB_NULL_POINTER},
                   Case{[](auto& r) { r.OutBits = 0; }, ZEB_BAD_BITS},
                   Case{[](auto& r) { r.SeedCount = 0; }, ZEB_BAD_SEED_COUNT},
                   Case{[](auto& r) { r.OutWordBytes = 12; }, ZEB_BAD_WORD_SIZE},
                   Case{[](auto& r) { r.StateSize = 15; }, ZEB_BAD_STATE_SIZE}}) {
        c.spoil(record);
        EXPECT_EQ(__zebRegisterBrng(&record), c.status);
    }
    EXPECT_EQ(__zebGetNumRegBrngs(), 16);
}

TEST(Registry, TakesGeneratorsUntilItIsFull) {
    const int before = __zebGetNumRegBrngs();
    BrngProperties found;
    for (int index = before; index < 512; ++index) {
        const BrngId id = __zebRegisterBrng(&EMPTY_GENERATOR);
        ASSERT_EQ(id, (index + 1) << 20);
        ASSERT_EQ(__zebGetBrngProperties(id, &found), ZEB_OK);
        EXPECT_EQ(std::memcmp(&found, &EMPTY_GENERATOR, sizeof found), 0);
        EXPECT_EQ(__zebGetBrngProperties(id + 1, &found), ZEB_BAD_GENERATOR);
    }
    EXPECT_EQ(__zebRegisterBrng(&EMPTY_GENERATOR), ZEB_NO_MEMORY);
    EXPECT_EQ(__zebGetNumRegBrngs(), 512);
}

}  // namespace
