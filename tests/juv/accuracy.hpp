// Measures how far results lie from the exact values, in fractions of a unit in the last place, and holds functions to
// their promises. A function costs a test file a few lines:
//
//   TEST(Accuracy, Exp) {
//       CHECK_DOUBLE(Exp, mpfr_exp, {{-700, 700}}, {{-1e-3, 1e-3}});      any number of ranges
//       CHECK_SINGLE(Exp, mpfr_exp, {{-87, 88}});
//       CHECK_DOUBLE(Pow, mpfr_pow, {{0, 10}, {-100, 100}});              a range for each argument
//   }
#pragma once
#include <gtest/gtest.h>
#include <mpfr.h>
#include <wex/juv.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <random>
#include <string>
#include <type_traits>
#include <vector>

namespace accuracy {

// Arguments from low to high. Half of them are spread evenly over the values, half over the exponents.
struct Range {
    double low, high;
};
// A range for each argument of a function.
struct Ranges {
    Range x, y = {0, 0};
};

// What the accuracies promise, in units in the last place. EP keeps 26 and 11 bits.
constexpr double HA = 1, LA = 4;
template <class T> const double EP = std::ldexp(1.0, std::numeric_limits<T>::digits - (sizeof(T) == 8 ? 26 : 11));

template <class T> T draw(std::mt19937_64& random, Range range) {
    if (random() % 2) return T(std::uniform_real_distribution<double>(range.low, range.high)(random));
    // The bit patterns of numbers of one sign are in the order of the numbers. Zero stands between the signs.
    using Bits = std::conditional_t<sizeof(T) == 8, std::int64_t, std::int32_t>;
    auto order = [](T x) { return x < 0 ? -std::bit_cast<Bits>(-x) : std::bit_cast<Bits>(x); };
    Bits k = std::uniform_int_distribution<Bits>(order(T(range.low)), order(T(range.high)))(random);
    return k < 0 ? -std::bit_cast<T>(Bits(-k)) : std::bit_cast<T>(k);
}

// The distance of `result` from the exact value, in units in the last place of T at that value.
template <class T> double error_in_ulp(T result, mpfr_srcptr exact) {
    if (mpfr_nan_p(exact) || std::isnan(result)) return mpfr_nan_p(exact) && std::isnan(result) ? 0 : INFINITY;
    using L = std::numeric_limits<T>;
    if (std::isinf(result)) {  // right when the exact value rounds to it
        T rounded = sizeof(T) == 8 ? T(mpfr_get_d(exact, MPFR_RNDN)) : T(mpfr_get_flt(exact, MPFR_RNDN));
        return rounded == result ? 0 : INFINITY;
    }
    mpfr_t difference;
    mpfr_init2(difference, 256);
    mpfr_sub_d(difference, exact, result, MPFR_RNDN);
    const long exponent = mpfr_zero_p(exact) ? L::min_exponent : std::max<long>(mpfr_get_exp(exact), L::min_exponent);
    mpfr_mul_2si(difference, difference, L::digits - exponent, MPFR_RNDN);
    const double error = std::abs(mpfr_get_d(difference, MPFR_RNDU));
    mpfr_clear(difference);
    return error;
}

// An entry's worst error for given arguments. `reference` is a function of the MPFR library, or a lambda with the same
// parameters.
struct Worst {
    double ulp = 0;
    int where = 0;
};
template <class T, class F, class Reference>
Worst worst_error(F* f, Reference reference, const std::vector<T>& x, const std::vector<T>& y) {
    constexpr bool ONE_ARGUMENT = std::is_same_v<F, void(std::int32_t, const T*, T*)>;
    const int n = int(x.size());
    std::vector<T> r(n);
    if constexpr (ONE_ARGUMENT)
        f(n, x.data(), r.data());
    else
        f(n, x.data(), y.data(), r.data());

    mpfr_t a, b, exact;
    mpfr_inits2(200, a, b, exact, nullptr);
    Worst worst;
    for (int i = 0; i < n; ++i) {
        mpfr_set_d(a, x[i], MPFR_RNDN);
        mpfr_set_d(b, y[i], MPFR_RNDN);
        if constexpr (ONE_ARGUMENT)
            reference(exact, a, MPFR_RNDN);
        else
            reference(exact, a, b, MPFR_RNDN);
        const double error = error_in_ulp(r[i], exact);
        if (!(error <= worst.ulp)) worst = {error, i};
    }
    mpfr_clears(a, b, exact, nullptr);
    return worst;
}

// Checks one entry on random arguments.
template <class T, class F, class Reference>
void check(const std::string& name, F* f, Reference reference, Ranges ranges, double promise) {
    constexpr int N = 20000;
    std::mt19937_64 random(1);
    std::vector<T> x(N), y(N);
    for (T& element : x) element = draw<T>(random, ranges.x);
    for (T& element : y) element = draw<T>(random, ranges.y);
    const Worst worst = worst_error(f, reference, x, y);
    char report[200];
    std::snprintf(report, sizeof report, "%-10s x from %g to %g, y from %g to %g: %.4g ulp at %a, %a", name.c_str(),
                  ranges.x.low, ranges.x.high, ranges.y.low, ranges.y.high, worst.ulp, double(x[worst.where]),
                  double(y[worst.where]));
    std::puts(report);
    EXPECT_LE(worst.ulp, promise) << report;
}

template <class T, class F, class Reference>
void check_all(const std::string& name, F* ha, F* la, F* ep, Reference reference, std::vector<Ranges> all_ranges) {
    for (Ranges ranges : all_ranges) {
        check<T>(name + " HA", ha, reference, ranges, HA);
        check<T>(name + " LA", la, reference, ranges, LA);
        check<T>(name + " EP", ep, reference, ranges, EP<T>);
    }
}

#define CHECK_DOUBLE(F, REFERENCE, ...) \
    accuracy::check_all<double>("d" #F, _juvd##F, _juvd##F##_50, _juvd##F##_26, REFERENCE, {__VA_ARGS__})
#define CHECK_SINGLE(F, REFERENCE, ...) \
    accuracy::check_all<float>("s" #F, _juvs##F, _juvs##F##_21, _juvs##F##_11, REFERENCE, {__VA_ARGS__})

}  // namespace accuracy
