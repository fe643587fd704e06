// What a thread's record does: the mode and where it comes from, the status, the callback, errno, messages and the
// floating-point settings around a call.
#include <gtest/gtest.h>
#include <immintrin.h>
#include <wex/juv.h>

#include <algorithm>
#include <cerrno>
#include <cfenv>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <string>
#include <thread>
#include <utility>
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

// Modes are written as numbers here: these are what compiled programs pass and get.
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
        _juvSetMode(JUV_HA | JUV_ERRMODE_DEFAULT);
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

// Whether somebody hears of each element or not, the last one's status and errno stay.
TEST_F(Errors, LastFailureStays) {
    const double arguments[] = {-1, 0, 1, 2};  // outside the domain, infinite, and two ordinary ones
    for (auto callback : {JuvErrorCallBack(nullptr), JuvErrorCallBack([](JuvErrorContext*) { return 0; })}) {
        _juvSetErrorCallBack(callback);
        for (int last : {0, 1}) {
            for (int place : {5, 20, 39}) {  // two in one pass, and one in the rest
                std::ranges::fill(a, 2);
                a[3] = arguments[1 - last], a[place] = arguments[last];
                _juvdLn(40, a.data(), r.data());
                EXPECT_EQ(_juvGetErrStatus(), last + 1);
                EXPECT_EQ(errno, last ? ERANGE : EDOM);
            }
        }
    }
}

TEST_F(Errors, MessagesNameWhatTheFunctionHas) {
    struct Case {
        void (*call)(const double*, const double*, double*, double*);
        double x, y;
        const char* text;
    };
    const Case CASES[] = {
        {[](auto x, auto, auto r, auto) { _juvdLn(1, x, r); }, -1, 0,
         "wex: vdLn: argument outside the function's domain\n"
         "wex:   element 0: argument -1\n"
         "wex:   element 0: result nan\n"},
        {[](auto x, auto y, auto r, auto) { _juvdDiv(1, x, y, r); }, 6, 0,
         "wex: vdDiv: singularity, the result is infinite\n"
         "wex:   element 0: first argument 6\n"
         "wex:   element 0: second argument 0\n"
         "wex:   element 0: result inf\n"},
        {[](auto x, auto, auto r, auto) { _juvdDiv(1, x, x, r); }, 0, 0,  // one array for both
         "wex: vdDiv: singularity, the result is infinite\n"
         "wex:   element 0: first argument 0\n"
         "wex:   element 0: second argument 0\n"
         "wex:   element 0: result nan\n"},
        {[](auto x, auto, auto r, auto r2) { _juvdSinCos(1, x, r, r2); }, INFINITY, 0,
         "wex: vdSinCos: argument outside the function's domain\n"
         "wex:   element 0: argument inf\n"
         "wex:   element 0: first result nan\n"
         "wex:   element 0: second result nan\n"},
    };
    _juvSetMode(JUV_ERRMODE_STDERR);
    for (const Case& c : CASES) {
        double result, result2;
        testing::internal::CaptureStderr();
        c.call(&c.x, &c.y, &result, &result2);
        std::string printed = testing::internal::GetCapturedStderr();
        for (std::size_t i; (i = printed.find("-nan")) != printed.npos;) printed.erase(i, 1);  // any NaN does
        EXPECT_EQ(printed, c.text);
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

// Every direction of rounding and way of flushing that a caller may have, with or without traps for every flag.
TEST(Settings, AreTheModesDuringACallAndTheCallersAfterIt) {
    const unsigned callers = _mm_getcsr();
    const double tiny = 1e-310, third = 3, whole = 4;
    for (std::uint32_t mode : {JUV_FLUSH_DENORMALS_OFF, JUV_FLUSH_DENORMALS_ON}) {
        _juvSetMode(mode);
        for (unsigned rounding : {_MM_ROUND_NEAREST, _MM_ROUND_DOWN, _MM_ROUND_UP, _MM_ROUND_TOWARD_ZERO}) {
            for (unsigned flush : {_MM_DENORMALS_ZERO_OFF, _MM_DENORMALS_ZERO_ON, _MM_FLUSH_ZERO_ON,
                                   _MM_FLUSH_ZERO_ON | _MM_DENORMALS_ZERO_ON}) {
                double kept, rounded, exact;
                _mm_setcsr(_MM_MASK_MASK | rounding | flush);  // no traps
                _juvdAbs(1, &tiny, &kept);
                _juvdInv(1, &third, &rounded);
                _mm_setcsr(rounding | flush);
                _juvdSqr(1, &whole, &exact);
                const unsigned after = _mm_getcsr();
                _mm_setcsr(callers);
                EXPECT_EQ(after, rounding | flush);
                EXPECT_EQ(kept, mode == JUV_FLUSH_DENORMALS_ON ? 0 : tiny) << rounding << " " << flush;
                EXPECT_EQ(rounded, 1 / third) << rounding << " " << flush;
                EXPECT_EQ(exact, 16);
            }
        }
    }
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

TEST(Settings, FlagsStayUnlessSettingsCameBack) {
    const unsigned callers = _mm_getcsr();
    const double third = 3;
    double r;
    auto flags_after_division = [&](unsigned settings) {
        _mm_setcsr(_MM_MASK_MASK | settings);
        _juvdInv(1, &third, &r);
        const unsigned after = _mm_getcsr();
        _mm_setcsr(callers);
        return after & _MM_EXCEPT_MASK;
    };
    EXPECT_EQ(flags_after_division(_MM_ROUND_NEAREST), _MM_EXCEPT_INEXACT);
    EXPECT_EQ(flags_after_division(_MM_ROUND_TOWARD_ZERO), 0u);
}

// Failures raise their flags and rare arguments none, whatever the formulas do on the way.
TEST(Settings, FlagsOfFailuresAlone) {
    const double x[] = {NAN, 2, 0, -1, 5, 800}, exponents[] = {1, 1, 1, 1, 900};  // calls take the first ones
    const JuvComplexDouble small = 1e-90;
    double r[6];
    JuvComplexDouble z;
    auto flags_after = [](auto call) {
        std::feclearexcept(FE_ALL_EXCEPT);
        call();
        return std::fetestexcept(FE_ALL_EXCEPT & ~FE_INEXACT);
    };
    EXPECT_EQ(flags_after([&] { _juvdLn(2, x, r); }), 0);
    EXPECT_EQ(flags_after([&] { _juvdLn(3, x, r); }), FE_DIVBYZERO);
    EXPECT_EQ(flags_after([&] { _juvdLn(4, x, r); }), FE_DIVBYZERO | FE_INVALID);
    EXPECT_EQ(flags_after([&] { _juvdPow(4, x, exponents, r); }), 0);
    EXPECT_EQ(flags_after([&] { _juvdPow(5, x, exponents, r); }), FE_OVERFLOW);
    EXPECT_EQ(flags_after([&] { _juvdExp(5, x + 1, r); }), FE_OVERFLOW);
    EXPECT_EQ(flags_after([&] { _juvzTan(1, &small, &z); }), 0);
}

// Results that leave the range without a report have their flags, also after another rare element.
TEST(Settings, FlagsOfUnreportedResults) {
    constexpr int N = 50;
    double x[N], y[N], r[N];
    JuvComplexDouble z[N];
    auto flags_after = [&](double last, auto call) {
        std::fill_n(x, N, 1), std::fill_n(y, N, 1);
        x[0] = NAN, x[N - 1] = y[N - 1] = last;
        for (int i = 0; i < N; ++i) z[i] = {x[i], y[i]};
        std::feclearexcept(FE_ALL_EXCEPT);
        call();
        return std::fetestexcept(FE_OVERFLOW | FE_UNDERFLOW);
    };
    constexpr double MAX = std::numeric_limits<double>::max();
    EXPECT_EQ(flags_after(MAX, [&] { _juvdHypot(N, x, y, r); }), FE_OVERFLOW);
    EXPECT_EQ(flags_after(MAX, [&] { _juvzAbs(N, z, r); }), FE_OVERFLOW);
    EXPECT_EQ(flags_after(MAX, [&] { _juvdPow3o2(N, x, r); }), FE_OVERFLOW);
    EXPECT_EQ(flags_after(1e-300, [&] { _juvdPow3o2(N, x, r); }), FE_UNDERFLOW);
    EXPECT_EQ(flags_after(1, [&] { _juvdPow3o2(N, x, r); }), 0);
}

// Programs may trap a failure, and a callback may leave the call by an exception: their settings come back.
TEST(Settings, TrapsOfPrograms) {
    constexpr unsigned TRAPS_OFF = _MM_MASK_MASK, OVERFLOW_TRAP = _MM_MASK_OVERFLOW;
    const double overflows = 1000, outside = -1;
    double r;
    EXPECT_DEATH(
        {
            _mm_setcsr(TRAPS_OFF & ~OVERFLOW_TRAP);
            _juvdExp(1, &overflows, &r);
        },
        "");

    JuvErrorCallBack callers = _juvSetErrorCallBack([](JuvErrorContext* c) -> std::int32_t { throw c->status; });
    _mm_setcsr(TRAPS_OFF & ~OVERFLOW_TRAP);
    EXPECT_THROW(_juvdLn(1, &outside, &r), std::int32_t);
    EXPECT_EQ(_mm_getcsr() & TRAPS_OFF, TRAPS_OFF & ~OVERFLOW_TRAP);
    _mm_setcsr(TRAPS_OFF);
    _juvSetErrorCallBack(callers);
    _juvClearErrStatus();
}

TEST(Settings, ACallbackMayCallFunctions) {
    JuvErrorCallBack callers = _juvSetErrorCallBack([](JuvErrorContext* c) {
        const double rare = NAN;
        _juvdLn(1, &rare, &c->res1);
        return 0;
    });
    const double x[] = {0, -1};
    double r[2];
    std::feclearexcept(FE_ALL_EXCEPT);
    _juvdLn(2, x, r);
    EXPECT_EQ(std::fetestexcept(FE_ALL_EXCEPT & ~FE_INEXACT), FE_DIVBYZERO | FE_INVALID);
    _juvSetErrorCallBack(callers);
    _juvClearErrStatus();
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
