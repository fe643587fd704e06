// Generators that keep the last N values of their recurrence, x(k + N) = next(x(k), x(k + 1), x(k + M)), and renew them
// in place.
#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace zeb {

// Replaces values first to last - 1 by those N places on. All before them are renewed already.
template <int M, std::size_t SIZE, class Next>
void renew(std::uint32_t (&x)[SIZE], int first, int last, const Next& next) {
    constexpr int N = SIZE;
    int k = first;
    for (const int end = std::min(last, N - M); k < end; ++k) x[k] = next(x[k], x[k + 1], x[k + M]);
    for (const int end = std::min(last, N - 1); k < end; ++k) x[k] = next(x[k], x[k + 1], x[k + M - N]);
    if (k < last) x[k] = next(x[k], x[0], x[k + M - N]);
}

// Moves value `first` to the front and those before it to the end.
template <std::size_t N> void rotate(std::uint32_t (&x)[N], int first) {
    std::uint32_t rotated[N];
    std::rotate_copy(x, x + first, x + N, rotated);
    std::ranges::copy(rotated, x);
}

// Draws n words from a window of which the first `position` are handed out. deliver(first, count) hands words out,
// renew(count) renews the first `count` values, which comes in multiples of STEP. Returns the new position.
// A request longer than the window leaves it with the last values computed, oldest first, whatever its length.
template <int STEP, std::size_t SIZE, class Deliver, class Renew>
int draw_from_window(std::uint32_t (&x)[SIZE], int position, int n, const Deliver& deliver, const Renew& renew) {
    constexpr int N = SIZE;
    const int left = N - position;
    if (n <= left) {
        deliver(position, n);
        return position + n;
    }
    deliver(position, left);
    const bool longer = n > N;
    for (n -= left; longer && n >= N; n -= N) {
        renew(N);
        deliver(0, N);
    }
    const int renewed = longer ? (n + STEP - 1) / STEP * STEP : N;
    renew(renewed);
    deliver(0, n);
    if (!longer) return n;
    rotate(x, renewed);
    return N - (renewed - n);
}

}  // namespace zeb
