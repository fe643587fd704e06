// Generators that keep a window of the last N words of a sequence, from which the next ones follow.
#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace zeb {

// Moves a window on by `count` words, piece by piece: extend(x, piece) writes the words x[N] to x[N + piece - 1] from
// those before them.
template <std::size_t N, class Extend>
void advance(std::uint32_t (&window)[N], std::int64_t count, const Extend& extend) {
    constexpr int PIECE = 2048;
    alignas(64) std::uint32_t buffer[(N + 15) / 16 * 16 + PIECE];
    std::uint32_t* const x = buffer + (N + 15) / 16 * 16 - N;  // the new words lie on a cache line
    std::ranges::copy(window, x);
    while (count > 0) {
        const int piece = int(std::min<std::int64_t>(count, PIECE));
        extend(x, piece);
        std::copy_n(x + piece, N, x);
        count -= piece;
    }
    std::copy_n(x, N, window);
}

// Draws n words from a window of which the first `position` are handed out: deliver(words, count) gets them, piece by
// piece. Windows move on by multiples of STEP words. Returns the new position. After a request longer than the window,
// it ends with the last words handed out.
template <int STEP, std::size_t SIZE, class Extend, class Deliver>
int draw_from_window(std::uint32_t (&window)[SIZE], int position, int n, const Extend& extend, const Deliver& deliver) {
    constexpr int N = SIZE;
    const int ready = std::min(n, N - position), rest = n - ready;
    deliver(window + position, ready);
    if (rest == 0) return position + n;
    if (n <= N) {
        advance(window, N, extend);
        deliver(window, rest);
        return rest;
    }
    const std::int64_t count = (std::int64_t(rest) + STEP - 1) / STEP * STEP;
    int left = rest;
    advance(window, count, [&](std::uint32_t* x, int piece) {
        extend(x, piece);
        deliver(x + N, std::min(piece, left));
        left -= piece;
    });
    return N - int(count - rest);
}

}  // namespace zeb
