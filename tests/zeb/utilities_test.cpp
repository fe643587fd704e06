// Functions of single values, and what generators do on a processor without the instructions they need.
#include <cmath>
#include <cstdint>
#include <limits>
#include <utility>

#include "zeb/stream.hpp"

// Stand in for the library's own answers.
static bool has_instructions = true;
std::int32_t __zebCPUisAES() { return has_instructions; }
std::int32_t __zebCPUisRDRAND() { return has_instructions; }

namespace {

TEST(Utilities, SingleValues) {
    const double half = 0x1p51 + 0.5, infinity = std::numeric_limits<double>::infinity();
    for (double x : {2.5, -2.5, 0.3, -0.3, half, -half, 0x1p60, infinity}) EXPECT_EQ(__zebdFloor(x), std::floor(x));
    EXPECT_TRUE(std::signbit(__zebdFloor(-0.0)) && !std::signbit(__zebdFloor(0.3)));
    EXPECT_EQ(__zebdSqrt(2), std::sqrt(2));
    EXPECT_EQ(__zebdLn(1), 0);
    EXPECT_EQ(__zebdLn(0), -744.4400719213812);
    EXPECT_EQ(__zebdLn(0x1p-1074), -744.4400719213812);
    for (double x : {2.0, 0.5, 1e-310, 1e300, 0.999}) EXPECT_DOUBLE_EQ(__zebdLn(x), double(std::log((long double)(x))));
    EXPECT_FLOAT_EQ(__zebsLn(10), 2.3025851f);
}

TEST(Utilities, MissingInstructions) {
    has_instructions = false;
    for (auto [id, status] : {std::pair{ZEB_HARDWARE, ZEB_NO_RDRAND}, {ZEB_ARS5, ZEB_NO_AES}}) {
        Stream stream(id), loaded;
        const auto before = stream.bytes();
        std::uint32_t words[] = {7};
        double number;
        EXPECT_EQ(stream.properties().iBRng(stream, 1, words), status);
        EXPECT_EQ(stream.properties().dBRng(stream, 0, &number, 0, 1), status);
        EXPECT_EQ(__zebLeapfrogStream(stream, 0, 2), ZEB_NO_LEAPFROG);
        EXPECT_EQ(__zebSkipAheadStream(stream, 2), id == ZEB_ARS5 ? status : ZEB_NO_SKIP_AHEAD);
        EXPECT_EQ(stream.bytes(), before);
        EXPECT_EQ(words[0], 7u);
        std::vector<char> form(__zebGetStreamSize(stream));
        __zebSaveStreamM(stream, form.data());
        EXPECT_EQ(__zebLoadStreamM(&loaded.state, form.data()), status);
    }
    has_instructions = true;
}

}  // namespace
