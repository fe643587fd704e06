// Without memory every operation says so, and nothing is lost.
#include <functional>

#include "memory.hpp"
#include "zeb/stream.hpp"

namespace {

TEST(Memory, RunsOutAnywhere) {
    auto create = [](BrngId id, const Words& words) {
        return [=](StreamState** s) { return __zebNewStreamEx(s, id, std::int32_t(words.size()), words.data()); };
    };
    const Stream sobol(ZEB_SOBOL, with_directions(50)), twister(ZEB_MT19937), fast_twister(ZEB_SFMT19937);
    std::vector<char> form(__zebGetStreamSize(sobol));
    __zebSaveStreamM(sobol, form.data());
    auto skip = [](const Stream& stream) {
        return [&](StreamState** s) {
            const std::int32_t status = __zebCopyStream(s, stream);
            return status ? status : __zebSkipAheadStream(*s, 50000);
        };
    };
    // The second number of a pair stays on the stream, and the product with a matrix takes room.
    auto normal_vector = [&](StreamState** s) {
        const double a[3] = {}, t[9] = {};
        double r[3];
        const std::int32_t status = __zebCopyStream(s, twister);
        return status ? status : _zebdRngGaussianMV(ZEB_GAUSSIAN_BOXMULLER2, *s, 1, r, 3, ZEB_STORAGE_FULL, a, t);
    };
    const std::function<std::int32_t(StreamState**)> operations[] = {
        create(ZEB_MCG31M1, {}),
        create(ZEB_SOBOL, with_directions(50)),
        create(ZEB_NIEDERR, with_directions(320)),
        [&](StreamState** s) { return __zebCopyStream(s, sobol); },
        [&](StreamState** s) { return __zebLoadStreamM(s, form.data()); },
        [&](StreamState** s) { return __zebLoadStreamF(s, "/dev/null", -1) == ZEB_NO_MEMORY ? ZEB_NO_MEMORY : ZEB_OK; },
        skip(twister),
        skip(fast_twister),
        normal_vector,
    };
    const std::int64_t before = blocks;
    for (const auto& operation : operations) {
        const std::int32_t last = until_memory_lasts(ZEB_NO_MEMORY, [&] {
            StreamState* stream = nullptr;
            const std::int32_t status = operation(&stream);
            if (stream) __zebDeleteStream(&stream);
            EXPECT_EQ(blocks, before);
            return status;
        });
        EXPECT_EQ(last, ZEB_OK) << &operation - operations;
    }
}

}  // namespace
