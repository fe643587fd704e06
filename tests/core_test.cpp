// The services of the machine.
#include "core/core.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <thread>
#include <vector>

namespace {

// Calls the core services and checks what a caller relies on: aligned blocks, a lock that
// excludes, whole environment values, message text and a parallel loop. The threader functions are
// looked up by name and cast to their signatures before use. The tests share no variables.
TEST(Core, MemoryIsAlignedAlsoWhenEmpty) {
    for (std::size_t bytes : {0, 1, 128, 1000}) {
        void* block = wex_serv_allocate(bytes, 128);
        ASSERT_NE(block, nullptr);
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 128, 0u);
        wex_serv_deallocate(block);
    }
    // Rounding this size up to a multiple of 128 would wrap around to 0, so the request has to
    // fail.
    EXPECT_EQ(wex_serv_allocate(SIZE_MAX - 3, 128), nullptr);
}

TEST(Core, LockAdmitsOneThread) {
    std::uint32_t word = 0;
    long sum = 0;
    {
        // The inner scope ends before sum is read, and each jthread joins when the vector is
        // destroyed.
        std::vector<std::jthread> threads;
        for (int t = 0; t < 4; ++t) {
            threads.emplace_back([&] {
                for (int i = 0; i < 10000; ++i) {
                    wex_serv_lock(&word);
                    ++sum;
                    wex_serv_unlock(&word);
                }
            });
        }
    }
    EXPECT_EQ(sum, 40000);
}

TEST(Core, EnvironmentValueIsTakenWholeOrNotAtAll) {
    char buffer[8];
    setenv("WEX_CORE_TEST", "1234567", 1);
    EXPECT_EQ(wex_serv_getenv("WEX_CORE_TEST", buffer, sizeof buffer), 7);
    EXPECT_STREQ(buffer, "1234567");
    // Seven characters and the terminator need 8 bytes, so one byte less gives -1 and not a
    // shortened value.
    EXPECT_EQ(wex_serv_getenv("WEX_CORE_TEST", buffer, 7), -1);
    unsetenv("WEX_CORE_TEST");
    EXPECT_EQ(wex_serv_getenv("WEX_CORE_TEST", buffer, sizeof buffer), -1);
}

TEST(Core, MessageNamesTheFunction) {
    testing::internal::CaptureStderr();
    wex_serv_print(1, 738, 1, "vdLn");
    wex_serv_print(1, 743, 2, 17, 0.5);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "wex: vdLn: singularity, the result is infinite\nwex:   element 17: result 0.5\n");
}

TEST(Core, ParallelLoopRunsEveryItemOnce) {
    auto limit =
        reinterpret_cast<ThreadLimitFn*>(wex_serv_load_thread_fun("wex_zeb_serv_threader_get_num_threads_limit"));
    auto run = reinterpret_cast<ThreadForFn*>(wex_serv_load_thread_fun("wex_zeb_serv_threader_for"));
    ASSERT_TRUE(limit && run);
    EXPECT_GE(limit(), 1);
    // Atomic, as several workers may write at once; a skipped item leaves 0, a repeated one 2.
    std::vector<std::atomic<int>> visits(1000);
    run(1000, 0, &visits, [](std::int64_t i, std::int64_t worker, std::int64_t workers, void* context) {
        ++(*static_cast<std::vector<std::atomic<int>>*>(context))[i];
        EXPECT_TRUE(worker >= 0 && worker < workers);
    });
    EXPECT_TRUE(std::ranges::all_of(visits, [](auto& count) { return count == 1; }));
    EXPECT_EQ(wex_serv_load_thread_fun("unknown"), nullptr);
}

}  // namespace
