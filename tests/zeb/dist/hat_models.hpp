// Scalar models of the whole numbers that come from a hat over their law: one candidate after the other, in the
// precision T that the library computes in, each step rounded as seeds are known to have it.
#pragma once
#include <algorithm>
#include <cmath>
#include <type_traits>
#include <utility>

// ln of n! / (k! (n - k)!)
inline double ln_choices(double n, double k) {
    return std::lgamma(n + 1) - std::lgamma(k + 1) - std::lgamma(n - k + 1);
}

// What Stirling's formula for ln x! lacks.
template <class T> T stirling_rest(T x) { return (T(1) / 12 - 1 / (360 * x * x)) / x; }

// A middle part, and exponential tails that begin at low and high.
template <class T> struct HatModel {
    T low, high, left, right;  // the rates of the tails
    T middle, to_left, all;    // areas

    // central(area, v) gives a place in the middle part and a height, accepts(x, height) decides.
    double draw(auto& next, double most, const auto& central, const auto& accepts) const {
        for (;;) {
            const T area = T(next()) * all, v = T(next());
            std::pair<T, T> candidate;
            if (area <= middle)
                candidate = central(area, v);
            else if (area <= to_left)
                candidate = {std::fma(std::log(v), 1 / left, low), (area - middle) * v * left};
            else
                candidate = {std::fma(-std::log(v), 1 / right, high), (area - to_left) * v * right};
            const T x = std::floor(candidate.first), height = candidate.second;
            if (x >= 0 && x <= most && height <= 1 && accepts(x, height)) return x;
        }
    }
};

// One whose middle part is a triangle below the law, with a band on its sides.
template <class T> struct PeakModel {
    T centre, half, band;
    HatModel<T> hat;

    // To a step into the tails, the law falls by the shares `left` and `right`.
    PeakModel(T mode, T half, T band) : centre(mode + T(0.5)), half(half), band(band) {
        hat.low = centre - half, hat.high = centre + half;
    }
    void set_rates(T left, T right) {
        const auto rate = [](double share) { return T(share * std::fma(0.5, share, 1)); };
        hat.left = rate(left), hat.right = rate(right);
    }
    double draw(auto& next, double most, const auto& accepts) const {
        const auto central = [this](T area, T v) {
            if (area <= half) return std::pair<T, T>(std::fma(-v, half, centre) + area, 0);
            const T x = std::fma(area - half, 1 / band, hat.low);
            return std::pair<T, T>(x, std::fma(-std::abs(centre - x), 1 / half, std::fma(v, band, T(1))));
        };
        return hat.draw(next, most, central, accepts);
    }
};

// p is at most 1/2.
template <class T> struct BinomialModel {
    double n, p;
    T q = T(1 - p), mean = T(n * p), variance = mean * q, top = T(p + mean), mode = std::floor(top);
    PeakModel<T> peak{mode, std::floor(T(std::fma(std::sqrt(double(variance)), 2.195, -4.6 * q))) + T(0.5),
                      T(0.134 + 20.5 / (mode + 15.3))};

    BinomialModel(double n, double p) : n(n), p(p) {
        auto& [low, high, left, right, middle, to_left, all] = peak.hat;
        peak.set_rates(T((top - low) / std::fma(-double(low), p, double(top))), (high - top) / (q * high));
        middle = T(std::fma(2. * peak.half, double(peak.band), double(peak.half)));
        to_left = std::fma(1 / left, peak.band, middle), all = std::fma(peak.band, 1 / right, to_left);
    }
    double ln_probability(double x) const { return ln_choices(n, x) + x * std::log(p) + (n - x) * std::log1p(-p); }

    bool accepts(T x, T height) const {
        const T d = x - mode, distance = std::abs(d), ln = std::log(height);
        if (std::is_same_v<T, double> || distance <= 20 || distance >= variance / 2 - 1)
            return std::log(double(height)) <= ln_probability(x) - ln_probability(mode);
        const T t = distance / variance, normal = -distance / 2 * t;
        const T error = ((distance / 3 + T(0.625)) * t + (1 / (6 * variance) + T(0.5))) * t;
        if (ln < normal - error || ln > normal + error) return ln < normal;
        // By Stirling's formula, whose rests are all added.
        const T s = 1 + mode, f = T(1 + n) - mode, per_s = 1 / (1 + x), per_f = 1 / (T(1 + n) - x);
        const T rests = stirling_rest(s) + stirling_rest(f) + stirling_rest(1 / per_s) + stirling_rest(1 / per_f);
        const T of_f = std::fma(std::log(per_f * f), T(n + 0.5) - mode, rests);
        const T of_both = std::fma(std::log(per_s * s), mode + T(0.5), of_f);
        return ln <= std::fma(std::log(per_s * (T(1 + n) - x) * T(p / q)), d, of_both);
    }
    double operator()(auto next) const {
        return peak.draw(next, n, [this](T x, T height) { return accepts(x, height); });
    }
};

template <class T> struct PoissonModel {
    double mean;
    T mode = T(std::floor(mean));
    PeakModel<T> peak{mode, std::floor(T(std::fma(2.195f, std::sqrt(double(mode)), -2.2f))) + T(0.5),
                      T(0.133f + 8.56f / (mean + 6.83f))};

    explicit PoissonModel(double mean) : mean(mean) {
        auto& [low, high, left, right, middle, to_left, all] = peak.hat;
        peak.set_rates(T((mean - low) / mean), T((high - mean) / high));
        middle = (peak.band * 2 + 1) * peak.half;
        to_left = T(middle + (0.109f + 8.25 / (mean + 10.86f)) / left), all = to_left + peak.band / right;
    }
    double ln_probability(double x) const { return x * std::log(mean) - mean - std::lgamma(x + 1); }

    bool accepts(T x, T height) const {
        if (std::is_same_v<T, double> || mean <= 100)
            return std::log(double(height)) <= ln_probability(x) - ln_probability(mode);
        // By Stirling's formula.
        const T at_mode = std::fma(mode + T(0.5), T(std::log(mean / mode)), mode - stirling_rest(mode));
        const T at_x = std::fma(x + T(0.5), std::log(1 / x * T(mean)), x);
        return std::log(height) <= at_x - (stirling_rest(x) + at_mode);
    }
    double operator()(auto next) const {
        return peak.draw(next, INFINITY, [this](T x, T height) { return accepts(x, height); });
    }
};

// How many of `marked` items are among `sample` of all, at most half of them each. The middle part is a rectangle.
template <class T> struct HypergeometricModel {
    double all, sample, marked, others = all - marked - sample;
    T mode = std::floor(T(marked + 1) * T(sample + 1) / T(all + 2));
    HatModel<T> hat;

    HypergeometricModel(double all, double sample, double marked) : all(all), sample(sample), marked(marked) {
        const T variance = T(marked) * T(all - marked) * T(all - sample) * T(sample) / T(all - 1);
        const T half = std::floor(T(std::sqrt(double(variance)) / all) * T(1.5)) + T(0.5), centre = mode + T(0.5);
        const T low = centre - half, high = centre + half;
        const T left = T(std::log(growth(low))), right = T(-std::log(growth(high))), middle = 2 * half;
        const T to_left = std::fma(1 / left, T(std::exp(ln_ratio(low))), middle);
        hat = {low, high, left, right, middle, to_left, std::fma(1 / right, T(std::exp(ln_ratio(high - 1))), to_left)};
    }
    double growth(double x) const { return (marked + 1 - x) * (sample + 1 - x) / (x * (others + x)); }
    double ln_probability(double x) const { return ln_choices(marked, x) + ln_choices(all - marked, sample - x); }
    double ln_ratio(double x) const { return ln_probability(std::floor(x)) - ln_probability(mode); }

    double operator()(auto next) const {
        return hat.draw(
            next, std::min(sample, marked), [this](T area, T v) { return std::pair(hat.low + area, v); },
            [this](T x, T height) { return std::log(double(height)) <= ln_ratio(x); });
    }
};

// The hat is 1 from low + 1 to high. From there lines lead down to the tails, which begin where a line through two
// neighbouring probabilities reaches 0. Areas are shares of the whole.
struct NegativeBinomialModel {
    double a, p, q = 1 - p;
    float top = float(float(a - 1) * float(q) / p), mode = std::trunc(top);
    float at_mode = float(ln_weight(a, q, mode));

    double low, high, left_end, right_end;
    float flat, falling, rising, right_tail;  // where the parts end
    float height_at_high, height_at_low, right_height, left_height, per_right, per_left;
    // The height is sqrt(slope area + start) times that at the upper end, which tells the place.
    struct Line {
        float slope, start, end, width;
    } down, up;

    // ln P(k) by Stirling's formula, without what is the same for all k.
    static double ln_weight(double a, double q, double k) {
        const double n = a - 1 + k;
        return (k + 0.5) * std::log(q * n / k) + (a - 1) * std::log(n) + stirling_rest(n) - stirling_rest(k);
    }
    // ln(P(k) / P(mode)), which relates to a rounded logarithm far from the mode.
    double ln_ratio(double k, double a, double q) const {
        if (std::abs(k - mode) <= 64) return ln_weight(this->a, this->q, k) - ln_weight(this->a, this->q, mode);
        return ln_weight(a, q, k) - at_mode;
    }

    NegativeBinomialModel(double a, double p) : a(a), p(p) {
        const auto f = [=, this](double k) { return std::exp(ln_ratio(k, this->a, q)); };
        const auto growth = [=, this](double k) { return q * (this->a - 1 + k) / k; };  // P(k) / P(k - 1)
        const double spread = std::sqrt(top / p + 0.25);
        low = std::trunc(top - 0.5 - spread), high = std::ceil(top - 0.5 + spread);
        left_end = low + 1 - growth(low) / (growth(low) - 1), right_end = high + 1 / (1 - growth(high + 1));
        const double l = std::trunc(left_end), r = std::trunc(right_end);
        const double ln_fall = std::log(growth(r + 1)), ln_rise = std::log(growth(l));
        const double at_right = f(r) * std::exp(ln_fall * (right_end - 1 - r));
        const double at_left = f(l) * std::exp(ln_rise * (left_end - l));
        const double below_high = f(r) / growth(r), below_low = f(l) * growth(l + 1);

        const double width = high - low - 1;
        double sums[] = {width, (right_end - high) * (f(high) / 2 + below_high),
                         (low + 1 - left_end) * (f(low) / 2 + below_low), -at_right / ln_fall, at_left / ln_rise};
        double sum = 0;
        for (double& area : sums) area = sum += float(area);
        const auto share = [=](double area) { return float(float(area) * (1 / sum)); };
        flat = share(sums[0]), falling = share(sums[1]), rising = share(sums[2]), right_tail = share(sums[3]);

        const auto line = [](double begin, double end, double b, float from, float to) {
            const float slope = float((1 + 2 * b) / (to - from));
            return Line{slope, float(b * b - slope * from), float(end + (end - begin) * b), float(end - begin)};
        };
        down = line(high, right_end, below_high / f(high), flat, falling);
        up = line(low + 1, left_end, below_low / f(low), falling, rising);
        height_at_high = float(f(high)), height_at_low = float(f(low));
        right_height = float(at_right / (right_tail - rising)), left_height = float(at_left / (1 - right_tail));
        per_right = float(1 / ln_fall), per_left = float(1 / ln_rise);
    }

    double operator()(auto next) const {
        for (;;) {
            const float area = float(next()), v = float(next());
            const auto on_line = [=](const Line& line, float height) {
                const float h = std::sqrt(std::fma(area, line.slope, line.start));
                return std::pair(std::fma(-line.width, h, line.end), h * height * v);
            };
            std::pair<float, float> candidate;
            if (area <= flat)
                candidate = {std::fma(area, float((high - low - 1) / flat), float(low + 1)), v};
            else if (area <= falling)
                candidate = on_line(down, height_at_high);
            else if (area <= rising)
                candidate = on_line(up, height_at_low);
            else if (area <= right_tail)
                candidate = {std::fma(std::log(v), per_right, float(right_end)), right_height * (area - rising) * v};
            else
                candidate = {std::fma(std::log(v), per_left, float(left_end)), left_height * (area - right_tail) * v};
            const float x = std::floor(candidate.first);
            if (x >= 0 && std::log(candidate.second) <= ln_ratio(x, double(float(a - 1)) + 1, float(q))) return x;
        }
    }
};
