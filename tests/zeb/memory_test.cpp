// Without memory every operation says so, and nothing is lost.
#include <functional>

#include "memory.hpp"
#include "zeb/stream.hpp"

namespace {

TEST(Memory, RunsOutAnywhere) {
    Words seeds(3 + 32 * 50, 9);
    seeds[0] = 50, seeds[1] = 1, seeds[2] = 4;
    const Words large_seeds = [&] {
        Words words(3 + 32 * 320, 9);
        words[0] = 320, words[1] = 1, words[2] = 4;
        return words;
    }();
    auto create = [](BrngId id, const Words& words) {
        return [=](StreamState** s) { return __zebNewStreamEx(s, id, std::int32_t(words.size()), words.data()); };
    };
    const Stream sobol(ZEB_SOBOL, seeds), twister(ZEB_MT19937), fast_twister(ZEB_SFMT19937);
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
        create(ZEB_SOBOL, seeds),
        create(ZEB_NIEDERR, large_seeds),
        [&](StreamState** s) { return __zebCopyStream(s, sobol); },
        [&](StreamState** s) { return __zebLoadStreamM(s, form.data()); },
        [&](StreamState** s) { return __zebLoadStreamF(s, "/dev/null", -1) == ZEB_NO_MEMORY ? ZEB_NO_MEMORY : ZEB_OK; },
        skip(twister),
        skip(fast_twister),
        normal_vector,
    };
    const std::int64_t before = blocks;
    for (const auto& operation : operations) {
        std::int32_t status = ZEB_NO_MEMORY;
        for (int allowed = 0; status; ++allowed) {
            StreamState* stream = nullptr;
            allocations_left = allowed;
            status = operation(&stream);
            allocations_left = INT64_MAX;
            ASSERT_TRUE(status == ZEB_OK || status == ZEB_NO_MEMORY) << status;
            if (stream) __zebDeleteStream(&stream);
            ASSERT_EQ(blocks, before) << allowed;
        }
    }
}

}  // namespace
