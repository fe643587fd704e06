// Which result comes from which uniform numbers.
#include "zeb/dist/fixed_stream.hpp"

namespace {

template <class T> struct Sequences : testing::Test {
    // Half of a double's digits, or a float's within a few units.
    static constexpr double NEAR = std::is_same_v<T, double> ? 1e-7 : 2e-6;
    static double ln(double u) {
        return u > 0 ? std::log(u) : std::is_same_v<T, double> ? -744.4400719213812 : -103.27893f;
    }

    template <class Draw, class Model> static void expect(const char* name, const Draw& draw, const Model& model) {
        expect_sequence<T, T>(name, draw, model, NEAR);
    }
};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(Sequences, Precisions);

TYPED_TEST(Sequences, OfExponentials) {
    const auto ln = this->ln;
    this->expect(
        "Exponential", [](auto s, int n, auto* r) { return BOTH(Exponential)(0, s, n, r, 2, 3); },
        [=](auto u) { return 2 - 3 * ln(u()); });
    this->expect(
        "Weibull", [](auto s, int n, auto* r) { return BOTH(Weibull)(0, s, n, r, 2.5, 1, 3); },
        [=](auto u) { return 1 + 3 * std::pow(-ln(u()), 1 / 2.5); });
    this->expect(
        "Weibull 1", [](auto s, int n, auto* r) { return BOTH(Weibull)(0, s, n, r, 1, 1, 3); },
        [=](auto u) { return 1 - 3 * ln(u()); });
    this->expect(
        "Rayleigh", [](auto s, int n, auto* r) { return BOTH(Rayleigh)(0, s, n, r, -1, 3); },
        [=](auto u) { return -1 + 3 * std::sqrt(-ln(u())); });
    this->expect(
        "Gumbel", [](auto s, int n, auto* r) { return BOTH(Gumbel)(0, s, n, r, 2, 3); },
        [=](auto u) { return 2 + 3 * ln(-ln(u())); });
    this->expect(
        "Laplace", [](auto s, int n, auto* r) { return BOTH(Laplace)(0, s, n, r, 2, 3); },
        [=](auto u) {
            const double e = -3 * ln(u());
            return u() <= 0.5 ? 2 + e : 2 - e;
        });
}

TEST(WholeSequences, OfTrials) {
    for (double p : {0., 0.25, 0.3, 1.})
        expect_sequence<float, std::int32_t>(
            "Bernoulli", [=](auto s, int n, auto* r) { return _zebiRngBernoulli(0, s, n, r, p); },
            [=](auto u) { return u() < float(p) || p == 1; });
    for (double p : {1e-300, 1e-17, 1e-9, 0.01, 0.3, 1.})
        expect_sequence<float, std::int32_t>(
            "Geometric", [=](auto s, int n, auto* r) { return _zebiRngGeometric(0, s, n, r, p); },
            [=](auto next) {
                const double u = next(), ln = u > 0 ? std::log(u) : -103.27893;
                return u == 1 || p == 1 ? 0 : std::min(std::floor(ln / std::log1p(-p)), 2147483647.);
            },
            p < 0.01 ? 1e-6 : 0);
}

TEST(WholeSequences, OfUniformNumbers) {
    expect_sequence<double, std::int32_t>(
        "Uniform", [](auto s, int n, auto* r) { return _zebiRngUniform(0, s, n, r, -3, 7); },
        [](auto u) { return std::min(std::floor(-3 + 10 * u()), 6.); });
    std::int32_t r[6];
    const FixedStream<double> stream;
    EXPECT_EQ(_zebiRngUniform(0, stream, 6, r, INT32_MIN, INT32_MAX), ZEB_OK);
    EXPECT_THAT(r, testing::ElementsAre(INT32_MIN, INT32_MAX - 1, -1, -1073741825, 1073741823, -2147483392));
}

// A stream that gives too much at both ends.
TYPED_TEST(Sequences, ClampedOnRequest) {
    const FixedStream<TypeParam> stream({-1, 2});
    TypeParam r[8];
    EXPECT_EQ(BOTH(Uniform)(0, stream, 8, r, 2, 4), ZEB_OK);
    EXPECT_EQ(r[6], 0);
    const FixedStream<TypeParam> again({-1, 2});
    EXPECT_EQ(BOTH(Uniform)(ZEB_RNG_ACCURATE_FLAG, again, 8, r, 2, 4), ZEB_OK);
    EXPECT_EQ(r[6], 2);
    EXPECT_EQ(r[7], 4);
    EXPECT_EQ(r[2], 3);
}

TEST(Bits, AllRandom) {
    const Words words = Stream(ZEB_MT19937).words(6000);
    Words bits(6000);
    EXPECT_EQ(_zebiRngUniformBits32(0, Stream(ZEB_MT19937), 6000, bits.data()), ZEB_OK);
    EXPECT_EQ(bits, words);
    std::vector<std::uint64_t> pairs(3000);
    EXPECT_EQ(_zebiRngUniformBits64(0, Stream(ZEB_MT19937), 3000, pairs.data()), ZEB_OK);
    for (int i = 0; i < 3000; ++i) ASSERT_EQ(pairs[i], words[2 * i] | std::uint64_t(words[2 * i + 1]) << 32);

    const Words long_words = Stream(ZEB_MCG59, {5}).words(6000);
    for (BrngId id : {BrngId(ZEB_MCG59), 3}) {  // also by its older id
        const Stream stream(id, {5});
        EXPECT_EQ(_zebiRngUniformBits64(0, stream, 3000, pairs.data()), ZEB_OK);
        for (int i = 0; i < 6000; ++i) {
            const std::uint64_t word = long_words[2 * i] | std::uint64_t(long_words[2 * i + 1]) << 32;
            ASSERT_EQ(std::uint32_t(pairs[i / 2] >> i % 2 * 32), std::uint32_t(word >> 27));
        }
    }
    const Stream unsuited(ZEB_MCG31M1);
    const auto before = unsuited.bytes();
    EXPECT_EQ(_zebiRngUniformBits32(0, unsuited, 1, bits.data()), ZEB_NO_UNIFORM_BITS);
    EXPECT_EQ(unsuited.bytes(), before);
}

}  // namespace
