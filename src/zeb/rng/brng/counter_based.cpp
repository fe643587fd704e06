// Generators that encrypt a counter: PHILOX4X32X10 and ARS5. Every block gives four words.
#include <immintrin.h>

#include <cstring>

#include "zeb/rng/brng/generator.hpp"

namespace zeb {
namespace {

using Counter128 = unsigned __int128;

// A cipher has KEY_WORDS, available(), and encrypt(key, counter, count, words), which writes the blocks of `count`
// counters from this one on, into memory for whole groups of 16 blocks. One that READS_AHEAD always has a word ready
// after it computed some.
template <class Cipher> struct CounterBased : StreamState {
    static constexpr int SPARE = Cipher::READS_AHEAD ? 4 : 3;  // most words left after a call
    using OutputWord = std::uint32_t;
    std::uint32_t Key[Cipher::KEY_WORDS];
    std::uint32_t Counter[4];  // of the next block, the lowest word first
    std::uint32_t Buffered;    // how many words at the end of Buffer are still to hand out
    std::uint32_t Buffer[4];   // the last block
    std::uint32_t unused;

    void seed(Seeds words) {
        auto word = [&](std::size_t i) { return i < words.size() ? words[i] : 0; };
        for (int i = 0; i < Cipher::KEY_WORDS; ++i) Key[i] = word(i);
        for (int i = 0; i < 4; ++i) Counter[i] = word(Cipher::KEY_WORDS + i);
        std::ranges::fill(Buffer, 0);
        Buffered = 0;
    }

    std::int32_t ready(int) const { return Cipher::available() ? ZEB_OK : ZEB_NO_AES; }

    void fill(int n, auto out) {
        const int left = std::min(n, int(Buffered));
        out.write(left, [words = Buffer + 4 - Buffered](int i) { return std::int32_t(words[i]); });
        Buffered -= left;
        n -= left;
        if (n == 0) return;

        constexpr int BATCH = 64;
        alignas(64) std::uint32_t words[4 * BATCH];
        Counter128 counter = this->counter();
        for (std::int64_t blocks = (std::int64_t(n) + SPARE) / 4; blocks > 0; blocks -= BATCH) {
            const int batch = int(std::min<std::int64_t>(blocks, BATCH)), wanted = std::min(n, 4 * batch);
            Cipher::encrypt(Key, counter, batch, words);
            out.write(wanted, [&](int i) { return std::int32_t(words[i]); });
            counter += batch;
            n -= wanted;
            if (batch == blocks) {
                std::copy_n(words + 4 * batch - 4, 4, Buffer);
                Buffered = 4 * batch - wanted;
            }
        }
        set_counter(counter);
    }

    std::int32_t skip_ahead(std::uint64_t count) {
        if (!Cipher::available()) return ZEB_NO_AES;
        if (count <= Buffered) {
            Buffered -= std::uint32_t(count);
            return ZEB_OK;
        }
        count -= Buffered;
        const Counter128 last = counter() + (count - 1) / 4;
        Buffered = -count % 4;
        if (Buffered || !Cipher::READS_AHEAD) {
            alignas(64) std::uint32_t words[64];
            Cipher::encrypt(Key, last, 1, words);
            std::copy_n(words, 4, Buffer);
        }
        set_counter(last + 1);
        return ZEB_OK;
    }

    // Words count as signed, around the middle.
    template <class T> static Fused<T> uniform(T a, T b) { return {(b - a) * T(0x1p-32), (a + b) * T(0.5)}; }

    bool valid() const { return Buffered <= SPARE; }

  private:
    Counter128 counter() const {
        Counter128 value;
        std::memcpy(&value, Counter, sizeof value);
        return value;
    }
    void set_counter(Counter128 value) { std::memcpy(Counter, &value, sizeof value); }
};

// Several blocks side by side.
#ifdef WEX_PORTABLE
using Blocks = __m256i;
#define OPERATION(NAME) _mm256_##NAME
#else
using Blocks = __m512i;
#define OPERATION(NAME) _mm512_##NAME
#endif

struct Philox4x32x10 {
    static constexpr int KEY_WORDS = 2;
    static constexpr bool READS_AHEAD = false;
    static constexpr bool available() { return true; }

    // A round multiplies words 0 and 2 of a block, writes the four halves of the products in reverse order, and mixes
    // in words 1 and 3 and the round's key.
    static void encrypt(const std::uint32_t* key, Counter128 counter, int count, std::uint32_t* words) {
        const Blocks factors = in_each_block(0xD2511F53, 0xCD9E8D57);
        Blocks keys[10];
        for (std::uint32_t round = 0; round < 10; ++round)
            keys[round] = in_each_block(key[0] + round * 0x9E3779B9, key[1] + round * 0xBB67AE85);

        const std::uint64_t low = std::uint64_t(counter), high = std::uint64_t(counter >> 64);
        auto halves = reinterpret_cast<Half*>(words);
        for (int i = 0; i < count; ++i) {
            halves[2 * i] = low + i;
            halves[2 * i + 1] = high + (low + i < low);
        }
        // Four vectors at a time, as a round of one takes longer than its instructions.
        struct Group {
            Blocks x[4];
        };
        auto group = reinterpret_cast<Group*>(words);
        for (int i = 0; i < 16 * count; i += sizeof(Group), ++group) {
            Group g = *group;
            for (const Blocks& k : keys)
                for (Blocks& x : g.x)
                    x = OPERATION(shuffle_epi32)(OPERATION(mul_epu32)(x, factors), _MM_PERM_ABCD) ^
                        OPERATION(srli_epi64)(x, 32) ^ k;
            *group = g;
        }
    }

  private:
    using Half [[gnu::may_alias]] = std::uint64_t;

    static Blocks in_each_block(std::uint32_t word0, std::uint32_t word2) {
        Blocks result;
        for (int i = 0; i < int(sizeof result / 8); ++i) result[i] = i % 2 ? word2 : word0;
        return result;
    }
};
#undef OPERATION

struct Ars5 {
    static constexpr int KEY_WORDS = 4;
    static constexpr bool READS_AHEAD = true;
    static bool available() { return __zebCPUisAES(); }

    // Five rounds of AES, under round keys that grow by a constant.
    [[gnu::target("aes")]] static void encrypt(const std::uint32_t* key, Counter128 counter, int count,
                                               std::uint32_t* words) {
        const __m128i increment = _mm_set_epi64x(std::int64_t(0xBB67AE8584CAA73B), std::int64_t(0x9E3779B97F4A7C15));
        __m128i keys[6] = {_mm_loadu_si128(reinterpret_cast<const __m128i*>(key))};
        for (int round = 1; round <= 5; ++round) keys[round] = _mm_add_epi64(keys[round - 1], increment);
        for (int i = 0; i < count; ++i, ++counter) {
            __m128i x = _mm_set_epi64x(std::int64_t(counter >> 64), std::int64_t(counter));
            x = _mm_xor_si128(x, keys[0]);
            for (int round = 1; round < 5; ++round) x = _mm_aesenc_si128(x, keys[round]);
            _mm_storeu_si128(reinterpret_cast<__m128i*>(words + 4 * i), _mm_aesenclast_si128(x, keys[5]));
        }
    }
};

using PhiloxState = CounterBased<Philox4x32x10>;
using Ars5State = CounterBased<Ars5>;
static_assert(sizeof(PhiloxState) == 64 && sizeof(Ars5State) == 72);

}  // namespace
}  // namespace zeb

ZEB_GENERATOR(PHILOX4X32X10, zeb::PhiloxState)
ZEB_GENERATOR(ARS5, zeb::Ars5State)
