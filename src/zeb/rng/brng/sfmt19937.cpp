// SFMT19937, the Mersenne twister of 128-bit blocks.
#include <emmintrin.h>

#include "zeb/rng/brng/generator.hpp"
#include "zeb/rng/brng/window.hpp"
#include "zeb/rng/jump/linear.hpp"

namespace zeb {
namespace {

// Block k + 156 of the sequence follows from the blocks k, k + 122 and k + 154, and the newest one, k + 155.
__m128i from_older(__m128i a, __m128i b, __m128i c) {
    const __m128i mask = _mm_set_epi32(int(0xBFFFFFF6), int(0xBFFAFFFF), int(0xDDFECB7F), int(0xDFFFFFEF));
    const __m128i x = _mm_xor_si128(a, _mm_slli_si128(a, 1)), y = _mm_and_si128(_mm_srli_epi32(b, 11), mask);
    return _mm_xor_si128(_mm_xor_si128(x, y), _mm_srli_si128(c, 1));
}
__m128i add_newest(__m128i x, __m128i newest) { return _mm_xor_si128(x, _mm_slli_epi32(newest, 18)); }

__m128i load(const std::uint32_t* words) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(words)); }
void store(std::uint32_t* words, __m128i block) { _mm_storeu_si128(reinterpret_cast<__m128i*>(words), block); }

struct Sfmt19937State : StreamState {
    using OutputWord = std::uint32_t;
    static constexpr int N = 624, BLOCKS = N / 4, PARTNER = 122;
    std::uint32_t Words[N];  // a window of the sequence, oldest block first
    std::int32_t Position;   // how many of them are handed out, or copied to Tail: always whole blocks
    std::uint32_t Tail[3];   // the rest of a block that was handed out in part
    std::int32_t TailNext, TailEnd;

    void seed(Seeds key) {
        static constexpr std::uint32_t NO_KEY[] = {1};
        if (key.empty()) key = NO_KEY;
        initialise(key);
        certify_period();
        Position = N;
        TailNext = TailEnd = 0;
    }

    void fill(int n, auto out) {
        const int from_tail = std::min(n, TailEnd - TailNext);
        out.write(from_tail, [words = Tail + TailNext](int i) { return std::int32_t(words[i]); });
        TailNext += from_tail;
        move_to(draw_from_window<4>(
            Words, Position, n - from_tail,
            [](std::uint32_t* x, int count) {
                // Of the newest block only the low 14 bits of each word count. What the block before it adds to it lies
                // above these: they are known without it, and no block waits for the one before it.
                __m128i c = load(x + N - 8), d = load(x + N - 4), low_bits = d;
                for (int k = 0; k < count; k += 4) {
                    const __m128i older = from_older(load(x + k), load(x + k + 4 * PARTNER), c);
                    c = d;
                    d = add_newest(older, low_bits);
                    low_bits = older;
                    store(x + k + N, d);
                }
            },
            [&](const std::uint32_t* words, int count) {
                out.write(count, [=](int i) { return std::int32_t(words[i]); });
            }));
    }

    static Fused<double> uniform(double a, double b) { return {(b - a) * 0x1p-32, (a + b) * 0.5}; }
    static Fused<float> uniform(float a, float b) {
        const auto [scale, shift] = uniform(double(a), double(b));
        return {float(scale), float(shift)};
    }

    std::int32_t skip_ahead(std::uint64_t count) {
        static constexpr std::int32_t POLYNOMIAL[] = {
#include "zeb/rng/jump/sfmt19937_polynomial.inc"
        };
        return jump(*this, count, POLYNOMIAL);
    }

    bool valid() const {
        return Position >= 0 && Position <= N && Position % 4 == 0 && 0 <= TailNext && TailNext <= TailEnd &&
               TailEnd <= 3;
    }

    // What a jump needs. Its steps are blocks.
    void step() {
        const int p = Position % N;
        auto block = [&](int distance) { return load(Words + (p + 4 * distance) % N); };
        store(Words + p, add_newest(from_older(block(0), block(PARTNER), block(BLOCKS - 2)), block(BLOCKS - 1)));
        Position = p + 4;
    }
    bool skip_in_window(std::uint64_t& count, std::uint32_t& into_block) {
        const std::uint64_t in_tail = TailEnd - TailNext, in_window = N - Position;
        if (count <= in_tail) {
            TailNext += std::int32_t(count);
            return true;
        }
        TailNext = TailEnd;
        count -= in_tail;
        if (count <= in_window) {
            move_to(Position + int(count));
            return true;
        }
        Position = N;
        count -= in_window;
        into_block = count % 4;
        count = count / 4 + (into_block != 0);
        return false;
    }
    void land(std::uint32_t into_block) {
        if (into_block) move_to(N - 4 + int(into_block));
    }

  private:
    // The next words are those from `position` on.
    void move_to(int position) {
        Position = (position + 3) / 4 * 4;
        if (Position == position) return;
        std::copy(Words + position, Words + Position, Tail);
        TailNext = 0;
        TailEnd = Position - position;
    }

    // The published initialisation by an array.
    void initialise(Seeds key) {
        std::ranges::fill(Words, 0x8B8B8B8B);
        auto at = [&](std::size_t i) -> std::uint32_t& { return Words[i % N]; };
        auto scramble = [](std::uint32_t x, std::uint32_t factor) { return (x ^ x >> 27) * factor; };
        auto add_round = [&](std::size_t i, std::uint32_t value) {
            std::uint32_t r = scramble(at(i) ^ at(i + 306) ^ at(i + N - 1), 1664525);
            at(i + 306) += r;
            r += value;
            at(i + 317) += r;
            at(i) = r;
        };
        const std::size_t length = key.size(), rounds = std::max<std::size_t>(length + 1, N);
        add_round(0, std::uint32_t(length));
        for (std::size_t i = 1; i < rounds; ++i) add_round(i, std::uint32_t(i % N) + (i <= length ? key[i - 1] : 0));
        for (std::size_t i = rounds; i < rounds + N; ++i) {
            std::uint32_t r = scramble(at(i) + at(i + 306) + at(i + N - 1), 1566083941);
            at(i + 306) ^= r;
            r -= std::uint32_t(i % N);
            at(i + 317) ^= r;
            at(i) = r;
        }
    }

    // Only states with an odd parity of these bits have the full period.
    void certify_period() {
        if (__builtin_parity((Words[0] & 0x00000001) ^ (Words[3] & 0x13C9E684)) == 0) Words[0] ^= 1;
    }
};
static_assert(sizeof(Sfmt19937State) == 2536);

}  // namespace
}  // namespace zeb

ZEB_GENERATOR(SFMT19937, zeb::Sfmt19937State)
