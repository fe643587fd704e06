// Parameters that make no law, and what a distribution leaves behind.
#include <unistd.h>
#include <wex/juv.h>

#include <algorithm>
#include <cfenv>
#include <cstdint>
#include <functional>
#include <limits>
#include <thread>
#include <tuple>
#include <utility>

#include "zeb/dist/fixed_stream.hpp"

namespace {

struct Distribution {
    std::size_t size;  // of a result
    std::function<std::int32_t(StreamState*, int, void*)> draw;
};

// Every distribution with the parameters x and y.
std::vector<Distribution> all_of(double x, double y) {
    std::vector<Distribution> result;
    const auto add = [&](const auto& draw) {
        result.push_back({8, [=](auto s, int n, void* r) { return draw(s, n, static_cast<double*>(r)); }});
        result.push_back({4, [=](auto s, int n, void* r) { return draw(s, n, static_cast<float*>(r)); }});
    };
    for (int method : {0, 1, 2}) add([=](auto s, int n, auto* r) { return BOTH(Gaussian)(method, s, n, r, x, y); });
    for (int method : {0, int(ZEB_RNG_ACCURATE_FLAG)})
        add([=](auto s, int n, auto* r) { return BOTH(Uniform)(method, s, n, r, x, y); });
    add([=](auto s, int n, auto* r) { return BOTH(Lognormal)(0, s, n, r, x, y, 0, 1); });
    add([=](auto s, int n, auto* r) { return BOTH(Cauchy)(0, s, n, r, x, y); });
    add([=](auto s, int n, auto* r) { return BOTH(Exponential)(0, s, n, r, x, y); });
    add([=](auto s, int n, auto* r) { return BOTH(Rayleigh)(0, s, n, r, x, y); });
    add([=](auto s, int n, auto* r) { return BOTH(Gumbel)(0, s, n, r, x, y); });
    add([=](auto s, int n, auto* r) { return BOTH(Laplace)(0, s, n, r, x, y); });
    add([=](auto s, int n, auto* r) { return BOTH(Weibull)(0, s, n, r, x, 0, y); });
    add([=](auto s, int n, auto* r) { return BOTH(Gamma)(0, s, n, r, x, 0, y); });
    add([=](auto s, int n, auto* r) { return BOTH(Beta)(0, s, n, r, x, y, 0, 1); });

    const auto add_whole = [&](const auto& draw) {
        result.push_back({4, [=](auto s, int n, void* r) { return draw(s, n, static_cast<std::int32_t*>(r)); }});
    };
    const auto whole = [](double z) { return z > -1e9 && z < 1e9 ? std::int32_t(z) : z > 0 ? INT32_MAX : INT32_MIN; };
    add_whole([=](auto s, int n, auto* r) { return _zebiRngUniform(0, s, n, r, whole(x), whole(y)); });
    add_whole([=](auto s, int n, auto* r) { return _zebiRngBernoulli(0, s, n, r, x); });
    add_whole([=](auto s, int n, auto* r) { return _zebiRngGeometric(0, s, n, r, x); });
    add_whole([=](auto s, int n, auto* r) { return _zebiRngBinomial(0, s, n, r, whole(x), y); });
    add_whole([=](auto s, int n, auto* r) { return _zebiRngNegbinomial(0, s, n, r, x, y); });
    for (int method : {ZEB_POISSON_EXACT, ZEB_POISSON_NORMAL})
        add_whole([=](auto s, int n, auto* r) { return _zebiRngPoisson(method, s, n, r, x); });
    add_whole([=](auto s, int n, auto* r) {
        return _zebiRngPoissonV(0, s, n, r, std::vector<double>(std::max(n, 0), x).data());
    });
    for (int all : {-5, 0, 1000, INT32_MAX})
        add_whole([=](auto s, int n, auto* r) { return _zebiRngHypergeometric(0, s, n, r, all, whole(x), whole(y)); });
    return result;
}

const double LEAST = std::numeric_limits<double>::denorm_min();
const double SHAPES[] = {-INFINITY, -1e300, -3,   -LEAST, -0., 0,    LEAST, 1e-40, 0.4,      1,
                         1.7,       40,     2000, 2e5,    1e9, 1e39, 1e154, 1e300, INFINITY, NAN};

// None hangs or writes anything but its results, which is all that such parameters can ask for.
TEST(Parameters, ImpossibleOnesEnd) {
    constexpr int N = 700;
    const Stream stream(ZEB_MT19937);
    std::vector<double> r(N + 1);
    for (double x : SHAPES)
        for (double y : SHAPES) {
            alarm(20);  // they take microseconds
            for (const auto& [size, draw] : all_of(x, y))
                for (int n : {-1, 0, 1, 3, N}) {
                    auto* const end = reinterpret_cast<unsigned char*>(r.data()) + size * std::max(n, 0);
                    std::fill_n(end, 8, 0x5A);
                    draw(stream, n, r.data());
                    ASSERT_TRUE(std::all_of(end, end + 8, [](int byte) { return byte == 0x5A; })) << x << " " << y;
                }
        }
    alarm(0);
}

// Formulas are computed for every candidate, also for those that another one is for.
TEST(Parameters, OrdinaryOnesRaiseNoFlags) {
#ifdef __clang__
    GTEST_SKIP() << "clang computes idle lanes of vectors without regard to flags";
#endif
    const Stream stream(ZEB_MT19937);
    std::vector<double> r(700);
    for (auto [x, y] : {std::pair{2.5, 0.3}, {50., 0.2}, {2.01, 0.005}}) {
        const auto distributions = all_of(x, y);
        for (std::size_t i = 0; i < distributions.size(); ++i)
            for (int n : {1, 5, 700}) {
                std::feclearexcept(FE_ALL_EXCEPT);
                distributions[i].draw(stream, n, r.data());
                EXPECT_EQ(std::fetestexcept(FE_INVALID | FE_DIVBYZERO), 0) << i << ": " << x << " " << y << " " << n;
            }
    }
}

TEST(Parameters, StatusOfImpossibleOnes) {
    const Stream stream(ZEB_MT19937);
    std::int32_t r[3];
    for (auto [all, sample, marked] : {std::tuple{10, 11, 3}, {10, 3, 11}, {10, -1, 3}, {10, 3, -1}, {-1, 0, 0}})
        EXPECT_EQ(_zebiRngHypergeometric(0, stream, 3, r, all, sample, marked), ZEB_BAD_ARGUMENT) << all << sample;
    for (auto [a, p] : {std::pair{2., -0.1}, {-1., 0.5}, {double(NAN), 0.5}, {2., double(NAN)}})
        EXPECT_EQ(_zebiRngNegbinomial(0, stream, 3, r, a, p), ZEB_BAD_ARGUMENT) << a << p;
    for (auto [trials, p] : {std::pair{-1, 0.5}, {5, double(NAN)}})
        EXPECT_EQ(_zebiRngBinomial(0, stream, 3, r, trials, p), ZEB_BAD_ARGUMENT) << trials << p;
}

// A thread that has never used the library, so that no part of its mode has been set.
TEST(Parameters, TheThreadsModeComesBack) {
    std::thread([] {
        const JuvErrorCallBack callback = [](JuvErrorContext*) { return 0; };
        _juvSetErrorCallBack(callback);
        const std::uint32_t mode = _juvGetMode();
        std::vector<double> r(100);
        for (const Distribution& distribution : all_of(0.4, 0.5)) {
            distribution.draw(Stream(ZEB_MT19937), 100, r.data());
            ASSERT_EQ(_juvGetMode(), mode);
            ASSERT_EQ(_juvGetErrorCallBack(), callback);
        }
        // Its status does tell of a logarithm of 0.
        _juvClearErrStatus();
        EXPECT_EQ(_zebdRngGaussian(0, FixedStream<double>(), 1, r.data(), 0, 1), ZEB_OK);
        EXPECT_EQ(_juvGetErrStatus(), 2);
    }).join();
}

}  // namespace
