// How many marked items are in a sample. Large modes take the published method H2PE, with the constants of its hat.
#include "zeb/rng/dist/factorials.hpp"
#include "zeb/rng/dist/hat.hpp"
#include "zeb/rng/dist/inversion.hpp"

namespace zeb {
namespace {

// The same law with at most half of the items marked and at most half in the sample. Then the result lies between 0 and
// the lesser of the two, and stands for first + sign x.
struct Items {
    std::int32_t all, marked, sample, first = 0, sign = 1;

    Items(std::int32_t l, std::int32_t s, std::int32_t m) : all(l), marked(m), sample(s) {
        if (s >= l - s) sample = l - s, first = m, sign = -1;
        if (m > l - m) marked = l - m, first = sign < 0 ? s - marked : s, sign = -sign;
    }
    std::int32_t most() const { return std::min(marked, sample); }
    // Neither marked nor in the sample, when no marked item is.
    double others() const { return double(all) - marked - sample; }
};

template <class T> T mode_of(const Items& items) {
    return std::trunc((T(items.marked) + 1) * (T(items.sample) + 1) / (T(items.all) + 2));
}

std::int32_t small_mode(StreamState* stream, std::int32_t n, std::int32_t* r, const Items& items) {
    const double marked = items.marked, sample = items.sample, others = items.others();
    double of_0 = UNKNOWN;
    if (items.most() < 50) {  // it takes so many factors
        of_0 = 1;
        for (int i = 1; i <= items.most(); ++i) of_0 *= (others + i) / (others + std::max(marked, sample) + i);
    }
    const auto ratio = [=](int k) { return (marked + 1 - k) * (sample + 1 - k) / (k * (others + k)); };
    const std::int32_t status = by_inversion(stream, n, r, ratio, of_0);
    if (status >= 0) each(n, r, [=](std::int32_t x) { return items.first + items.sign * x; });
    return status;
}

// By the counts of items that are marked or not, in the sample or not.
template <class T> FactorialLaw<T, 4> exact_law(const Items& items, double mode) {
    return {{{mode, 1}, {items.marked - mode, -1}, {items.sample - mode, -1}, {items.others() + mode, 1}}};
}

// The middle of the hat is a rectangle. Where it ends, the tails are as high as the law.
template <class T> std::int32_t large_mode(StreamState* stream, std::int32_t n, std::int32_t* r, const Items& items) {
    const T all = T(items.all), marked = T(items.marked), sample = T(items.sample), others = (all - marked) - sample;
    const T mode = mode_of<T>(items), centre = mode + T(0.5);
    const T variance = marked * (all - marked) * (all - sample) * sample / (all - 1);
    const T deviation = T(std::sqrt(double(variance)) / all), half = std::trunc(deviation * T(1.5)) + T(0.5);

    const T low = centre - half, high = centre + half;
    const double ends[] = {low - mode, high - 1 - mode};
    double height[2];
    exact_law<double>(items, mode)(2, ends, height);
    const T left = T(-std::log(double((others + low) * low / (marked + 1 - low) / (sample + 1 - low))));
    const T right = T(-std::log(double((marked + 1 - high) * (sample + 1 - high) / high / (others + high))));
    const Tail<T> first = tail(2 * half, low, left, T(std::exp(height[0])));
    const Hat<T> hat{2 * half, first, tail(first.end, high, -right, T(std::exp(height[1])))};
    const auto middle = [=](T area, T v) { return Candidate<T>{low + area, at_least(LEAST<T>, v)}; };

    const Law<T> law{mode, T(items.most()), T(items.first), T(items.sign)};
    return by_hat(stream, n, r, law, hat, middle, exact_law<T>(items, mode));
}

}  // namespace
}  // namespace zeb

std::int32_t _zebiRngHypergeometric(std::int32_t, StreamState* stream, std::int32_t n, std::int32_t* r, std::int32_t l,
                                    std::int32_t s, std::int32_t m) {
    using namespace zeb;
    if (std::min(s, m) < 0 || std::max(s, m) > l) return ZEB_BAD_ARGUMENT;
    const Items items(l, s, m);
    if (items.most() == 0) std::fill_n(r, std::max(n, 0), items.first);
    if (n <= 0 || items.most() == 0) return ZEB_OK;
    const bool many = l >= 1 << 24;  // more than floats count
    if ((many ? mode_of<double>(items) : mode_of<float>(items)) < 40) return small_mode(stream, n, r, items);
    return (many ? large_mode<double> : large_mode<float>)(stream, n, r, items);
}
