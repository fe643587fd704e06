// R250: every word is the exclusive or of the words 250 and 147 places back.
#include "zeb/rng/brng/generator.hpp"
#include "zeb/rng/brng/window.hpp"

namespace zeb {
namespace {

struct R250State : StreamState {
    using OutputWord = std::uint32_t;
    static constexpr int N = 250, PARTNER = 103;
    std::uint32_t Words[N];  // a ring of the last words
    std::uint32_t Index;     // of the oldest word, the next to be replaced
    std::uint32_t PartnerIndex;

    void seed(Seeds words) {
        if (words.size() >= N) {
            std::ranges::copy(words.first(N), Words);
        } else {
            std::uint32_t x = words.empty() || words[0] == 0 ? 1 : words[0];
            for (std::uint32_t& word : Words) word = x *= 69069;
            // 32 words with ones on the diagonal and zeros above: linearly independent.
            for (int k = 0; k < 32; ++k) {
                std::uint32_t& word = Words[7 * k + 3];
                word = (word & 0xFFFFFFFF >> k) | 0x80000000 >> k;
            }
        }
        move_to(0);
    }

    void fill(int n, auto out) {
        while (n < N) {
            // As many as lie before the end of the ring.
            const int count = std::min({n, N - int(Index), N - int(PartnerIndex)});
            out.write(count, [x = Words + Index, y = Words + PartnerIndex](int i) { return x[i] ^= y[i]; });
            move_to(Index + count);
            n -= count;
            if (n == 0) return;
        }
        std::rotate(Words, Words + Index, Words + N);
        advance(Words, n, [&](std::uint32_t* x, int count) {
            out.write(count, [=](int k) { return x[k + N] = x[k] ^ x[k + PARTNER]; });
        });
        move_to(0);
    }

    static TwoRoundings uniform(double a, double b) { return {(b - a) * 0x1p-32, a}; }

    bool valid() const { return Index < N && PartnerIndex == (Index + PARTNER) % N; }

  private:
    void move_to(std::uint32_t index) {
        Index = index % N;
        PartnerIndex = (Index + PARTNER) % N;
    }
};
static_assert(sizeof(R250State) == 1024);

}  // namespace
}  // namespace zeb

ZEB_GENERATOR(R250, zeb::R250State)
