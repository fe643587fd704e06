// Modular powers at the ends of their ranges.
#include <gmock/gmock.h>
#include <wex/zeb.h>

#include <cstdint>

namespace {

TEST(Powers, OfNumbers) {
    EXPECT_EQ(__zebiPowMod(5, 0, 1), 1u);
    EXPECT_EQ(__zebiPowMod(0xFFFFFFFF, 3, 1000), 295u * 295 * 295 % 1000);
    EXPECT_EQ(__zebiPowMod2P31M1(0x80000000, 1), 1u);
    EXPECT_EQ(__zebiPowMod2P31M1(0x7FFFFFFF, 5), 0u);
    EXPECT_EQ(__zebiPowMod2P31M1(7, 0x7FFFFFFE), 1u);
    EXPECT_EQ(__zebiPowMod2P59((std::uint64_t(1) << 59) + 3, 1), 3u);
    EXPECT_EQ(__zebiPowMod2P59(3, ~std::uint64_t(0)) * 3 % (std::uint64_t(1) << 59), 1u);
}

TEST(Powers, OfARecurrence) {
    const std::uint32_t m = 4294967087, c[] = {4294967086, 1403580, 4294156359};
    std::uint32_t stepped[] = {123, 456, 789}, jumped[] = {123, 456, 789};
    for (int i = 0; i < 1000; ++i) {
        const std::uint64_t next = (std::uint64_t(c[0]) * stepped[2] % m + std::uint64_t(c[1]) * stepped[1] % m +
                                    std::uint64_t(c[2]) * stepped[0] % m) %
                                   m;
        stepped[0] = stepped[1], stepped[1] = stepped[2], stepped[2] = std::uint32_t(next);
    }
    __zebiVect3PowMod(jumped, c, m, 1000);
    EXPECT_THAT(jumped, testing::ElementsAreArray(stepped));
    std::uint32_t large[] = {m, m + 1, 5};
    __zebiVect3PowMod(large, c, m, 0);
    EXPECT_THAT(large, testing::ElementsAre(0, 1, 5));
}

}  // namespace
