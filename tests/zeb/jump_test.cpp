// Polynomials over GF(2) and the jump of linear generators, against plain steps.
#include <random>
#include <utility>

#include "zeb/rng/jump/polynomial.hpp"
#include "zeb/stream.hpp"

namespace {

// A polynomial as a bit for each coefficient, the constant term first.
using Bits = std::vector<bool>;

// x p modulo m, whose leading term is not listed.
void multiply_by_x(Bits& p, const Bits& m) {
    const bool carry = p.back();
    p.insert(p.begin(), false);
    p.pop_back();
    for (std::size_t i = 0; carry && i < m.size(); ++i) p[i] = p[i] ^ m[i];
}

TEST(PolyRem, AgreesWithPlainSteps) {
    std::mt19937 random(1);
    for (int degree : {2, 31, 32, 63, 64, 65, 127, 128, 200, 700}) {
        for (int round = 0; round < 4; ++round) {
            // The last rounds have terms close below the leading one.
            Bits polynomial(degree);
            std::vector<std::int32_t> exponents = {0, degree, degree / 2, degree / 2};  // the double one cancels
            polynomial[0] = true;
            for (int i = 1; i < (round < 2 ? degree / 3 : degree); ++i)
                if (random() % 3 == 0) exponents.push_back(i), polynomial[i] = true;

            Bits power(degree);
            power[0] = true;
            std::vector<std::uint32_t> r(2 * ((degree + 31) / 32));
            for (int k = 0; k < 3000; ++k, multiply_by_x(power, polynomial)) {
                if (k > 3 * degree && random() % 20) continue;
                ASSERT_EQ(__zebPolyRem(k, degree, std::int32_t(exponents.size()), exponents.data(),
                                       std::int32_t(r.size()), r.data()),
                          ZEB_OK);
                for (int i = 0; i < degree; ++i) ASSERT_EQ(r[i / 32] >> i % 32 & 1, power[i]) << degree << " " << k;
            }
        }
    }
}

// x^(2^64 - 1) is 1 for the primitive polynomial of degree 64, and the count has no sign.
TEST(PolyRem, WholePeriod) {
    const std::int32_t exponents[] = {0, 1, 3, 4, 64};
    std::uint32_t r[4];
    EXPECT_EQ(__zebPolyRem(-1, 64, 5, exponents, 2, r), ZEB_OK);
    EXPECT_THAT((std::vector{r[0], r[1]}), testing::ElementsAre(1, 0));
}

TEST(Polynomial, MultiplicationsAgree) {
    std::mt19937_64 random(2);
    std::vector<std::uint64_t> p(24), plain(24);
    for (auto& word : p) word = random();
    p.back() = 0;  // room for the product
    std::vector<zeb::AddMultiple*> others;
    if (__builtin_cpu_supports("pclmul")) others.push_back(zeb::add_multiple_128);
    if (zeb::fastest_add_multiple() == zeb::add_multiple_512) others.push_back(zeb::add_multiple_512);
    for (std::uint64_t q : {std::uint64_t(1), ~std::uint64_t(0), std::uint64_t(random()), std::uint64_t(1) << 63}) {
        const auto before = plain;
        zeb::add_multiple_plain(plain.data(), p.data(), 24, q);
        for (const auto add_multiple : others) {
            auto sum = before;
            add_multiple(sum.data(), p.data(), 24, q);
            EXPECT_EQ(sum, plain);
        }
    }
}

// A generator of one word whose step multiplies by x modulo x^32 + the terms in `feedback`.
struct Register : StreamState {
    std::uint32_t word, feedback;
    void step() { word = word << 1 ^ (word >> 31) * feedback; }
};
Register& as_register(const StreamState* state) { return const_cast<Register&>(static_cast<const Register&>(*state)); }

TEST(Jump, BothFormsEqualSteps) {
    auto zero = [](StreamState* s) { as_register(s).word = 0; };
    auto add = [](StreamState* to, const StreamState* from, std::int32_t) {
        as_register(to).word ^= as_register(from).word;
    };
    auto copy = [](StreamState* to, const StreamState* from, std::int32_t) { as_register(to) = as_register(from); };
    auto step = [](StreamState* s) { as_register(s).step(); };
    auto store = [](StreamState* to, const StreamState* from, std::uint32_t extra) {
        as_register(to).word = as_register(from).word;
        EXPECT_EQ(extra, 5u);
    };
    // The stream has one step ready.
    auto short_skip = [](StreamState* s, std::uint64_t* left, std::uint32_t* extra) {
        as_register(s).step();
        *extra = 5;
        return std::int32_t(--*left != 0);
    };
    const std::int32_t terms[] = {32, 0, 2, 3, 7};
    for (auto [count, feedback] : {std::pair{5, 0x8Du}, {1, 0u}}) {  // without feedback the word runs empty
        Register expected = {{}, 0x12345678, feedback};
        for (std::uint64_t skip = 0; skip < 2000; ++skip, step(&expected)) {
            for (auto jump : {__zeb_SkipAheadHorner, __zeb_SkipAheadSWin}) {
                Register r = {{}, 0x12345678, feedback};
                EXPECT_EQ(jump(&r, zero, add, copy, step, store, short_skip, skip, 1, 32, sizeof r, count, terms),
                          ZEB_OK);
                ASSERT_EQ(r.word, expected.word) << skip;
            }
        }
    }
}

}  // namespace
