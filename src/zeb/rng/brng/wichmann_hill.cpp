// The WH family: each of its 273 members adds up four multiplicative congruential generators and keeps the fraction.
#include <array>

#include "zeb/rng/brng/generator.hpp"

namespace zeb {
namespace {

struct Component {
    std::uint32_t modulus;    // a prime below 2^24
    std::uint8_t multiplier;  // a primitive root of it
};
constexpr Component MEMBERS[273][4] = {
#include "zeb/rng/brng/wichmann_hill.inc"
};

// x without its fraction, for 0 <= x < 2^31. g++ makes no vectors of std::trunc.
double whole(double x) { return int(x); }

// x modulo m for a product x of two residues. It is exact: since m is prime, x is 0, or x / m is at least 1 / m away
// from a whole number, much farther than rounding can take it.
double residue(double x, double m, double inverse) { return std::fma(-whole(x * inverse), m, x); }

struct WhState : StreamState {
    struct [[gnu::may_alias]] OutputWord {
        std::uint32_t components[4];
    };
    std::uint32_t Values[4];  // from which the next number is formed
    std::uint32_t Multipliers[4];

    void seed(Seeds words) {
        for (std::size_t c = 0; c < 4; ++c) {
            Values[c] = c < words.size() ? words[c] % member()[c].modulus : 1;
            if (Values[c] == 0) Values[c] = 1;
            Multipliers[c] = member()[c].multiplier;
        }
    }

    void leapfrog(std::uint32_t k, std::int32_t streams) {
        skip_ahead(k);
        for (int c = 0; c < 4; ++c) Multipliers[c] = __zebiPowMod(Multipliers[c], streams, member()[c].modulus);
    }

    void skip_ahead(std::uint64_t count) {
        for (int c = 0; c < 4; ++c) {
            const std::uint32_t m = member()[c].modulus;
            Values[c] = std::uint32_t(std::uint64_t(__zebiPowMod(Multipliers[c], count, m)) * Values[c] % m);
        }
    }

    // LANES values of each component side by side, each moved on by LANES steps at a time.
    template <class T, class Map> void fill(int n, Output<T, Map> out) {
        constexpr int LANES = 32;
        double x[4][LANES];
        std::array<double, 4> m, inverse, jump;
        auto move_on = [&](int c, double* to, const double* from, int count) {
            const double factor = jump[c], modulus = m[c], v = inverse[c];
            for (int i = 0; i < count; ++i) to[i] = residue(from[i] * factor, modulus, v);
        };
        for (int c = 0; c < 4; ++c) {
            m[c] = member()[c].modulus;
            inverse[c] = 1 / m[c];
            jump[c] = Multipliers[c];
            x[c][0] = Values[c];
            // First there are one, two, four, ... of them.
            for (int lanes = 1; lanes < LANES && lanes <= n; lanes *= 2) {
                move_on(c, x[c] + lanes, x[c], lanes);
                jump[c] = residue(jump[c] * jump[c], m[c], inverse[c]);
            }
        }
        auto write = [&](int count, auto sum) {
            if constexpr (std::is_same_v<Map, Raw>)
                out.write(count, [&x](int i) {
                    auto word = [&](int c) { return std::uint32_t(std::int32_t(x[c][i])); };
                    return OutputWord{{word(0), word(1), word(2), word(3)}};
                });
            else
                out.write(count, [&x, inverse, sum](int i) {
                    const double s = sum(x[0][i], x[1][i], x[2][i], x[3][i], inverse);
                    return s - whole(s);
                });
        };
        auto fill = [&](auto sum) {
            for (; n >= LANES; n -= LANES) {
                write(LANES, sum);
                for (int c = 0; c < 4; ++c) move_on(c, x[c], x[c], LANES);
            }
            write(n, sum);
        };
        // Short requests add up in another order, from which the last bits of known results come.
        if (n < 16)
            fill([](double x0, double x1, double x2, double x3, const std::array<double, 4>& v) {
                return (x0 * v[0] + x2 * v[2]) + (x1 * v[1] + x3 * v[3]);
            });
        else
            fill([](double x0, double x1, double x2, double x3, const std::array<double, 4>& v) {
                return std::fma(x1, v[1], x0 * v[0]) + std::fma(x3, v[3], x2 * v[2]);
            });
        for (int c = 0; c < 4; ++c) Values[c] = std::uint32_t(x[c][n]);
    }

    static Fused<double> uniform(double a, double b) { return {b - a, a}; }
    static Fused<double> uniform(float a, float b) { return {b - a, a}; }

    bool valid() const {
        for (int c = 0; c < 4; ++c)
            if (Values[c] >= member()[c].modulus || Multipliers[c] >= member()[c].modulus) return false;
        return true;
    }

  private:
    const Component (&member() const)[4] { return MEMBERS[member_of(*this)]; }
};
static_assert(sizeof(WhState) == 48);

}  // namespace
}  // namespace zeb

ZEB_GENERATOR(WH, zeb::WhState)
