// The Mersenne twisters MT19937 and the 6,024 members of the MT2203 family.
#include "zeb/rng/brng/generator.hpp"
#include "zeb/rng/brng/window.hpp"
#include "zeb/rng/jump/linear.hpp"

namespace zeb {
namespace {

// x(k + N) = x(k + M) ^ twist(x(k), x(k + 1)), tempered on its way out. LOW_BITS bits of a value belong to the next
// one.
template <int N, int M, int LOW_BITS, int FIRST_SHIFT, class MemberConstants> struct Twister : StreamState {
    using OutputWord = std::uint32_t;
    std::uint32_t Words[N];  // a window of the recurrence, oldest first
    std::int32_t Position;   // how many of them are handed out
    MemberConstants constants;

    // The published initialisation by an array.
    void seed(Seeds key) {
        static constexpr std::uint32_t NO_KEY[] = {1};
        if (key.empty()) key = NO_KEY;
        auto scrambled = [&](int i) { return Words[i] ^ Words[i] >> 30; };

        Words[0] = 19650218;
        for (int i = 1; i < N; ++i) Words[i] = 1812433253 * scrambled(i - 1) + std::uint32_t(i);
        int i = 1;
        auto next = [&] {
            if (++i < N) return;
            Words[0] = Words[N - 1];
            i = 1;
        };
        for (std::size_t count = std::max<std::size_t>(N, key.size()), step = 0; step < count; ++step, next()) {
            const std::size_t j = step % key.size();
            Words[i] = (Words[i] ^ scrambled(i - 1) * 1664525) + key[j] + std::uint32_t(j);
        }
        for (int step = 1; step < N; ++step, next())
            Words[i] = (Words[i] ^ scrambled(i - 1) * 1566083941) - std::uint32_t(i);
        Words[0] = 0x80000000;
        Position = N;
    }

    void fill(int n, auto out) {
        auto temper = [c = constants](std::uint32_t x) {
            x ^= x >> FIRST_SHIFT;
            x ^= x << 7 & c.TemperB;
            x ^= x << 15 & c.TemperC;
            return x ^ x >> 18;
        };
        Position = draw_from_window<1>(
            Words, Position, n,
            [next = recurrence()](std::uint32_t* x, int count) {
                for (int k = 0; k < count; ++k) x[k + N] = next(x[k], x[k + 1], x[k + M]);
            },
            [&](const std::uint32_t* words, int count) { out.write(count, [=](int i) { return temper(words[i]); }); });
    }

    static Fused<double> uniform(double a, double b) { return {(b - a) * 0x1p-32, a}; }
    static Fused<float> uniform(float a, float b) { return {(b - a) * 0x1p-32f, a}; }

    bool valid() const { return Position >= 0 && Position <= N; }

  protected:
    auto recurrence() const {
        return [matrix = constants.MatrixA](std::uint32_t x, std::uint32_t following, std::uint32_t partner) {
            constexpr std::uint32_t LOW = (std::uint32_t(1) << LOW_BITS) - 1;
            const std::uint32_t y = (x & ~LOW) | (following & LOW);
            return partner ^ y >> 1 ^ (-(y & 1) & matrix);
        };
    }
};

struct Mt19937Constants {
    static constexpr std::uint32_t MatrixA = 0x9908B0DF, TemperB = 0x9D2C5680, TemperC = 0xEFC60000;
    std::uint32_t unused;
};

struct Mt19937State : Twister<624, 397, 31, 11, Mt19937Constants> {
    std::int32_t skip_ahead(std::uint64_t count) {
        static constexpr std::int32_t POLYNOMIAL[] = {
#include "zeb/rng/jump/mt19937_polynomial.inc"
        };
        return jump(*this, count, POLYNOMIAL);
    }

    // What a jump needs. Its states are rings, whose oldest value is at Position.
    void step() {
        const int p = Position % 624;
        Words[p] = recurrence()(Words[p], Words[(p + 1) % 624], Words[(p + 397) % 624]);
        Position = p + 1;
    }
    bool skip_in_window(std::uint64_t& count, std::uint32_t&) {
        const std::uint64_t left = 624 - Position, inside = std::min(count, left);
        Position += int(inside);
        count -= inside;
        return count == 0;
    }
    void land(std::uint32_t) {}
};
static_assert(sizeof(Mt19937State) == 2520);

struct Mt2203Constants {
    std::uint32_t MatrixA, TemperB, TemperC, unused;
};

constexpr std::uint32_t Mt2203ParamTable[6024][3] = {
#include "zeb/rng/brng/mt2203.inc"
};

struct Mt2203State : Twister<69, 34, 5, 12, Mt2203Constants> {
    void seed(Seeds key) {
        Twister::seed(key);
        const auto& [a, b, c] = Mt2203ParamTable[member_of(*this)];
        constants.MatrixA = a, constants.TemperB = b, constants.TemperC = c;
    }
};
static_assert(sizeof(Mt2203State) == 312);

}  // namespace
}  // namespace zeb

ZEB_GENERATOR(MT19937, zeb::Mt19937State)
ZEB_GENERATOR(MT2203, zeb::Mt2203State)
