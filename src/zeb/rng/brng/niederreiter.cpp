// The Niederreiter sequence in base 2: direction numbers from irreducible polynomials.
#include <array>

#include "zeb/rng/brng/quasi_random.hpp"

namespace zeb {
namespace {

constexpr int MOST_DIMENSIONS = 318;

constexpr int degree(std::uint64_t polynomial) { return std::bit_width(polynomial) - 1; }

// The irreducible polynomials over GF(2) in the order of their bits: bit i is the coefficient of x^i.
const auto IRREDUCIBLE = [] {
    auto remainder = [](std::uint32_t a, std::uint32_t b) {
        while (degree(a) >= degree(b)) a ^= b << (degree(a) - degree(b));
        return a;
    };
    std::array<std::uint32_t, MOST_DIMENSIONS> found{};
    int count = 0;
    for (std::uint32_t p = 2; count < MOST_DIMENSIONS; ++p) {
        bool irreducible = true;
        for (int i = 0; i < count && 2 * degree(found[i]) <= degree(p) && irreducible; ++i)
            irreducible = remainder(p, found[i]) != 0;
        if (irreducible) found[count++] = p;
    }
    return found;
}();

// Number r is column r of a matrix whose rows are windows of recurring bit sequences: of the one that the polynomial
// gives, then of the one of its square, and so on, as many rows each as its degree. False for a polynomial without x.
bool directions(std::uint32_t polynomial, std::uint32_t (&v)[32]) {
    const int e = degree(polynomial);
    if (e < 1) return false;
    std::ranges::fill(v, 0);
    std::uint64_t power = 1;  // of the polynomial
    for (int row = 0; row < 32;) {
        std::uint64_t product = 0;
        for (int i = 0; i <= e; ++i)
            if (polynomial >> i & 1) product ^= power << i;
        const int before = degree(power), length = before + e;
        power = product;
        // Zeros, then ones, then what follows by the recurrence.
        std::uint64_t bits = (std::uint64_t(1) << length) - (std::uint64_t(1) << before);
        const std::uint64_t factors = power ^ std::uint64_t(1) << length;
        for (int i = length; i < e + 31; ++i)
            bits |= std::uint64_t(std::popcount(factors & bits >> (i - length)) & 1) << i;
        for (int i = 0; i < e && row < 32; ++i, ++row)
            for (int r = 0; r < 32; ++r) v[r] |= std::uint32_t(bits >> (i + r) & 1) << (31 - row);
    }
    return true;
}

struct NiederreiterState : QuasiRandom<MOST_DIMENSIONS, 320, 2, NIEDERREITER_DATA, NIEDERREITER_DATA> {
    // One word is the dimension. More may describe the coordinates: dimension, 1, form, data. Words that make no sense
    // as such give the built-in coordinates.
    std::int32_t seed(Seeds words) {
        const std::uint64_t n = words.size();
        const std::uint32_t d = words.empty() || words[0] == 0 ? 1 : words[0];
        if (n >= 3 && words[0] > 0 && words[1] == 1) {
            if (words[2] == 1 && n >= std::uint64_t(d) + 3)  // polynomials
                return begin(d, d > MOST_DIMENSIONS,
                             [&](std::uint32_t i, auto& v) { return directions(words[3 + i], v); });
            if (words[2] == 4 && n >= 32 * std::uint64_t(d) + 3)  // direction numbers
                return begin(d, d > MOST_DIMENSIONS, [&](std::uint32_t i, auto& v) {
                    std::ranges::copy(words.subspan(3 + 32 * std::size_t(i), 32), v);
                    return true;
                });
        }
        return begin(d <= MOST_DIMENSIONS ? d : 1, false,
                     [](std::uint32_t i, auto& v) { return directions(IRREDUCIBLE[i], v); });
    }
};
static_assert(sizeof(NiederreiterState) == 84288);

}  // namespace
}  // namespace zeb

ZEB_GENERATOR(Niederr, zeb::NiederreiterState)
