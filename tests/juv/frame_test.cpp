// What a thread's record does: the mode and where it comes from, the status, the callback, errno, messages and the
// floating-point settings around a call.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <wex/juv.h>
#include <xmmintrin.h>

#include <cerrno>
#include <cmath>
#include <cstdlib>
#include <thread>
#include <vector>

namespace {

// Runs f on a thread of its own, whose record is new.
void on_new_thread(auto f) { std::jthread thread(f); }

std::uint32_t mode_from(const char* value) {
    std::uint32_t mode = 0;
    if (value) setenv("WEX_JUV_MODE", value, 1);
    on_new_thread([&] { mode = _juvGetMode(); });
    unsetenv("WEX_JUV_MODE");
    return mode;
}

TEST(Mode, ComesFromTheEnvironmentWholeOrNotAtAll) {
    constexpr std::uint32_t DEFAULT = 0x1A02;
    EXPECT_EQ(mode_from(nullptr), DEFAULT);
    EXPECT_EQ(mode_from("JUV_EP"), 0x3u);
    EXPECT_EQ(mode_from("JUV_LA,JUV_HA"), 0x3u);
    EXPECT_EQ(mode_from("JUV_EP,JUV_ERRMODE_ERRNO"), 0x203u);
    EXPECT_EQ(mode_from("JUV_DOUBLE_CONSISTEN"), 0x20u);
    EXPECT_EQ(mode_from("JUV_DEFAULT_PRECISION"), 0u);
    for (const char* bad :
         {"", "HA", "JUV_", "JUV_DOUBLE_CONSISTENT", "JUV_HA,", ",JUV_HA", "JUV_HA, JUV_EP", "juv_HA"}) {
        EXPECT_EQ(mode_from(bad), DEFAULT) << bad;
    }
    EXPECT_EQ(mode_from(("JUV_HA" + std::string(300, ' ')).c_str()), DEFAULT);
}

TEST(Mode, GroupsAreReplacedOneByOne) {
    on_new_thread([] {
        EXPECT_EQ(_juvSetMode(JUV_FLUSH_DENORMALS_OFF), 0x1A02u);
        EXPECT_EQ(_juvSetMode(0x1A02), 0x141A02u);
        EXPECT_EQ(_juvSetMode(JUV_ERRMODE_CALLBACK), 0x141A02u);
        EXPECT_EQ(_juvSetMode(0), 0x141002u);
        EXPECT_EQ(wex_juv_kernel_GetMode(), 0x141002u);
    });
}

TEST(Mode, SlotIsAlwaysOneOfThree) {
    const int slots[] = {1, 0, 1, 2, 1, 1};
    for (unsigned accuracy = 0; accuracy < 6; ++accuracy) {
        EXPECT_EQ(wex_juv_kernel_GetTTableIndexM(0, 0x1A00 | accuracy), slots[accuracy]);
    }
}

// A call that fails in the first pass, twice, and in the rest of the array.
struct Errors : testing::Test {
    std::vector<double> a = std::vector<double>(40, 4), r = a;
    void SetUp() override {
        a[3] = a[20] = a[37] = 0;
        _juvSetMode(0x1A02);
        _juvClearErrStatus();
    }
    void TearDown() override {
        _juvSetErrorCallBack(nullptr);
        _juvSetInterfInputVectorPointer(nullptr);
        _juvClearErrStatus();
    }
    void run() { _juvdInv(40, a.data(), r.data()); }
};

std::vector<JuvErrorContext> contexts;

TEST_F(Errors, CallbackReplacesResultsInOrder) {
    contexts.clear();
    _juvSetInterfInputVectorPointer(a.data() - 100);
    _juvSetErrorCallBack([](JuvErrorContext* c) {
        contexts.push_back(*c);
        c->res1 = c->res2 = -7;
        return c->index == 120 ? 1 : 0;
    });
    errno = 0;
    run();
    ASSERT_EQ(contexts.size(), 3u);
    EXPECT_TRUE(contexts[0].index == 103 && contexts[1].index == 120 && contexts[2].index == 137);
    EXPECT_STREQ(contexts[0].name, "vdInv");
    EXPECT_TRUE(contexts[0].name_len == 5 && contexts[0].arg1 == 0 && std::isinf(contexts[0].res1));
    EXPECT_TRUE(r[3] == -7 && std::isinf(r[20]) && r[37] == -7 && r[4] == 0.25);
    EXPECT_EQ(errno, ERANGE);
    EXPECT_EQ(_juvClearErrStatus(), 2);
    EXPECT_EQ(_juvGetErrStatus(), 0);
}

TEST_F(Errors, ModeChoosesWhatHappens) {
    struct Case {
        std::uint32_t mode;
        bool sets_errno, prints;
    };
    for (Case c : {Case{JUV_ERRMODE_IGNORE, false, false}, Case{JUV_ERRMODE_ERRNO | JUV_ERRMODE_IGNORE, true, false},
                   Case{JUV_ERRMODE_EXCEPT, false, false}, Case{JUV_ERRMODE_STDERR, false, true}}) {
        _juvClearErrStatus();
        _juvSetMode(c.mode);
        errno = 0;
        testing::internal::CaptureStderr();
        run();
        const std::string printed = testing::internal::GetCapturedStderr();
        EXPECT_EQ(errno != 0, c.sets_errno) << c.mode;
        EXPECT_EQ(printed.find("vdInv: singularity") != printed.npos, c.prints) << printed;
        EXPECT_EQ(_juvGetErrStatus(), 2);
        EXPECT_TRUE(std::isinf(r[3]));
    }
}

TEST_F(Errors, SettingACallbackSwitchesItsModeBit) {
    auto callback = [](JuvErrorContext*) { return 0; };
    _juvSetMode(JUV_ERRMODE_ERRNO);
    EXPECT_EQ(_juvSetErrorCallBack(callback), nullptr);
    EXPECT_EQ(_juvGetMode() & 0xFF00, 0x1200u);
    EXPECT_NE(_juvClearErrorCallBack(), nullptr);
    EXPECT_EQ(_juvGetMode() & 0xFF00, 0x200u);
}

TEST(Settings, ComeBackAfterACall) {
    const unsigned callers = _mm_getcsr();
    const double third = 3;
    double r;
    _mm_setcsr((callers & ~0x3Fu) | 0x6000);  // round towards zero, no flags
    const unsigned before = _mm_getcsr();
    _juvdInv(1, &third, &r);
    const unsigned after = _mm_getcsr();
    _mm_setcsr(callers);
    EXPECT_EQ(after, before);
    EXPECT_EQ(r, 1 / third);
}

TEST(Settings, FlushingFollowsTheMode) {
    on_new_thread([] {
        const double tiny = 1e-310;
        double r;
        _juvSetMode(JUV_FLUSH_DENORMALS_ON);
        _juvdAbs(1, &tiny, &r);
        EXPECT_EQ(r, 0);
        EXPECT_NE(r + tiny, 0);  // outside the call subnormals are as they were
        _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
        _juvdAbs(1, &tiny, &r);
        EXPECT_EQ(r, tiny);
    });
}

TEST(Tables, AChangedSlotTakesEffect) {
    auto replace = [](auto& slot, auto kernel) { return std::exchange(slot, reinterpret_cast<void (*)()>(kernel)); };
    auto twice = +[](std::int32_t n, const double* a, double* r) {
        for (int i = 0; i < n; ++i) r[i] = 2 * a[i];
    };
    const double x = 3;
    double r;
    auto old = replace(wex_juv_kernel_dSqr_ttab.slot[1], twice);
    _juvdSqr(1, &x, &r);
    EXPECT_EQ(r, 6);
    replace(wex_juv_kernel_dSqr_ttab.slot[1], old);
    _juvdSqr(1, &x, &r);
    EXPECT_EQ(r, 9);
}

}  // namespace
