// The Sobol sequence: direction numbers from primitive polynomials and a few first numbers for each coordinate.
#include "zeb/rng/brng/quasi_random.hpp"

namespace zeb {
namespace {

constexpr int MOST_DIMENSIONS = 40;

struct Coordinate {
    std::uint32_t polynomial;  // bit i is the coefficient of x^i
    std::uint32_t first_numbers[8];
};
// The first coordinate needs none.
constexpr Coordinate COORDINATES[MOST_DIMENSIONS] = {
    {},
    {3, {1}},
    {7, {1, 1}},
    {11, {1, 3, 7}},
    {13, {1, 1, 5}},
    {19, {1, 3, 1, 1}},
    {25, {1, 1, 3, 7}},
    {37, {1, 3, 3, 9, 9}},
    {59, {1, 3, 7, 13, 3}},
    {47, {1, 1, 5, 11, 27}},
    {61, {1, 3, 5, 1, 15}},
    {55, {1, 1, 7, 3, 29}},
    {41, {1, 3, 7, 7, 21}},
    {67, {1, 1, 1, 9, 23, 37}},
    {97, {1, 3, 3, 5, 19, 33}},
    {91, {1, 1, 3, 13, 11, 7}},
    {109, {1, 1, 7, 13, 25, 5}},
    {103, {1, 3, 5, 11, 7, 11}},
    {115, {1, 1, 1, 3, 13, 39}},
    {131, {1, 3, 1, 15, 17, 63, 13}},
    {193, {1, 1, 5, 5, 1, 27, 33}},
    {137, {1, 3, 3, 3, 25, 17, 115}},
    {145, {1, 1, 3, 15, 29, 15, 41}},
    {143, {1, 3, 1, 7, 3, 23, 79}},
    {241, {1, 3, 7, 9, 31, 29, 17}},
    {157, {1, 1, 5, 13, 11, 3, 29}},
    {185, {1, 3, 1, 9, 5, 21, 119}},
    {167, {1, 1, 3, 1, 23, 13, 75}},
    {229, {1, 3, 3, 11, 27, 31, 73}},
    {171, {1, 1, 7, 7, 19, 25, 105}},
    {213, {1, 3, 5, 5, 21, 9, 7}},
    {191, {1, 1, 1, 15, 5, 49, 59}},
    {253, {1, 1, 1, 1, 1, 33, 65}},
    {203, {1, 3, 5, 15, 17, 19, 21}},
    {211, {1, 1, 7, 11, 13, 29, 3}},
    {239, {1, 3, 7, 5, 7, 11, 113}},
    {247, {1, 1, 5, 3, 15, 19, 61}},
    {285, {1, 3, 1, 1, 9, 27, 89, 7}},
    {369, {1, 1, 3, 7, 31, 15, 45, 23}},
    {299, {1, 3, 3, 9, 9, 25, 107, 39}},
};

// The first numbers m of a coordinate, continued by its polynomial; the last bits of V[k] are those of m[k]. False for
// a polynomial without x, or when there are fewer first numbers than it needs.
bool directions(std::uint32_t polynomial, Seeds first_numbers, std::uint32_t (&v)[32]) {
    const int degree = std::bit_width(polynomial) - 1;
    if (degree < 1 || first_numbers.size() < std::size_t(degree)) return false;
    std::uint32_t m[32];
    std::copy_n(first_numbers.begin(), degree, m);
    for (int k = degree; k < 32; ++k) {
        m[k] = m[k - degree];
        for (int i = 0; i < degree; ++i)
            if (polynomial >> i & 1) m[k] ^= m[k - degree + i] << (degree - i);
    }
    for (int k = 0; k < 32; ++k) v[k] = m[k] << (31 - k);
    return true;
}
bool first_directions(std::uint32_t (&v)[32]) {
    for (int k = 0; k < 32; ++k) v[k] = 0x80000000 >> k;
    return true;
}

struct SobolState : QuasiRandom<MOST_DIMENSIONS, 48, 8, SOBOL_DIRECTIONS, SOBOL_POINT> {
    // One word is the dimension. More may describe the coordinates: dimension, 1, form, data. Words that make no sense
    // as such give the built-in coordinates.
    std::int32_t seed(Seeds words) {
        const std::int64_t n = std::int64_t(words.size()), d = words.empty() ? 1 : std::int32_t(words[0]);
        auto after = [&](std::int64_t i) { return i < n ? words.subspan(i) : Seeds(); };
        if (d >= 1 && n >= 4 && words[1] == 1) {
            switch (words[2]) {
                case 1:  // polynomials, with the built-in first numbers
                    if (d > MOST_DIMENSIONS || n < d + 2) break;
                    return begin(d, false, [&](std::uint32_t i, auto& v) {
                        return i == 0 ? first_directions(v) : directions(words[i + 2], COORDINATES[i].first_numbers, v);
                    });
                case 2: {  // first numbers, for the built-in polynomials
                    const std::int64_t stride = std::int32_t(words[3]);
                    if (d > MOST_DIMENSIONS || stride < 0 || n < (d - 1) * stride + 4) break;
                    return begin(d, false, [&](std::uint32_t i, auto& v) {
                        return i == 0 ? first_directions(v)
                                      : directions(COORDINATES[i].polynomial, after(4 + (i - 1) * stride), v);
                    });
                }
                case 3:     // polynomials and first numbers
                case 11: {  // the same, also for the first coordinate
                    const std::int64_t given = words[2] == 11 ? d : d - 1, at = given + 3;
                    if (n <= at) break;
                    const std::int64_t stride = std::int32_t(words[at]);
                    if (stride < 0 || n < given * (stride + 1) + 4) break;
                    return begin(d, true, [&](std::uint32_t i, auto& v) {
                        const std::int64_t j = std::int64_t(i) - (d - given);
                        return j < 0 ? first_directions(v) : directions(words[3 + j], after(at + 1 + j * stride), v);
                    });
                }
                case 4:  // direction numbers
                    if (n < 32 * d + 3) break;
                    return begin(d, true, [&](std::uint32_t i, auto& v) {
                        std::ranges::copy(words.subspan(3 + 32 * std::size_t(i), 32), v);
                        return true;
                    });
            }
        }
        return begin(d >= 1 && d <= MOST_DIMENSIONS ? d : 1, false, [](std::uint32_t i, auto& v) {
            return i == 0 ? first_directions(v)
                          : directions(COORDINATES[i].polynomial, COORDINATES[i].first_numbers, v);
        });
    }
};
static_assert(sizeof(SobolState) == 11712);

}  // namespace
}  // namespace zeb

ZEB_GENERATOR(Sobol, zeb::SobolState)
