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
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstdio>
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
constexpr const char* ACCURACIES[] = {"HA", "LA", "EP"};
template <class T>
const double PROMISES[] = {1, 4, std::ldexp(1.0, std::numeric_limits<T>::digits - (sizeof(T) == 8 ? 26 : 11))};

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

// The entries of a function, for high accuracy, lower accuracy and enhanced performance.
template <class F> using Entries = std::array<F*, 3>;

// Holds a function to its promises for given arguments. `reference` is a function of the MPFR library, or a lambda with
// the same parameters; `which` tells the arguments in the report.
template <class T, class F, class Reference>
void check(const std::string& name, Entries<F> entries, Reference reference, const std::vector<T>& x,
           const std::vector<T>& y, const std::string& which) {
    constexpr bool ONE_ARGUMENT = std::is_same_v<F, void(std::int32_t, const T*, T*)>;
    const int n = int(x.size());
    std::array<std::vector<T>, 3> r;
    for (int k = 0; k < 3; ++k) {
        r[k].resize(n);
        if constexpr (ONE_ARGUMENT)
            entries[k](n, x.data(), r[k].data());
        else
            entries[k](n, x.data(), y.data(), r[k].data());
    }
    mpfr_t a, b, exact;
    mpfr_inits2(2 * std::numeric_limits<T>::digits + 20, a, b, exact, nullptr);
    struct {
        double ulp = 0;
        int where = 0;
    } worst[3];
    for (int i = 0; i < n; ++i) {
        mpfr_set_d(a, x[i], MPFR_RNDN);
        mpfr_set_d(b, y[i], MPFR_RNDN);
        if constexpr (ONE_ARGUMENT)
            reference(exact, a, MPFR_RNDN);
        else
            reference(exact, a, b, MPFR_RNDN);
        for (int k = 0; k < 3; ++k) {
            const double error = error_in_ulp(r[k][i], exact);
            if (!(error <= worst[k].ulp)) worst[k] = {error, i};
        }
    }
    mpfr_clears(a, b, exact, nullptr);
    for (int k = 0; k < 3; ++k) {
        char report[200];
        std::snprintf(report, sizeof report, "%s %s %s: %.4g ulp at %a, %a", name.c_str(), ACCURACIES[k], which.c_str(),
                      worst[k].ulp, double(x[worst[k].where]), double(y[worst[k].where]));
        std::puts(report);
        EXPECT_LE(worst[k].ulp, PROMISES<T>[k]) << report;
    }
}

// The same for random arguments from each of the ranges.
template <class T, class F, class Reference>
void check(const std::string& name, Entries<F> entries, Reference reference, std::vector<Ranges> all_ranges) {
    for (Ranges ranges : all_ranges) {
        constexpr int N = 20000;
        std::mt19937_64 random(1);
        std::vector<T> x(N), y(N);
        for (T& element : x) element = draw<T>(random, ranges.x);
        for (T& element : y) element = draw<T>(random, ranges.y);
        char which[100];
        std::snprintf(which, sizeof which, "x from %g to %g, y from %g to %g", ranges.x.low, ranges.x.high,
                      ranges.y.low, ranges.y.high);
        check(name, entries, reference, x, y, which);
    }
}

#define DOUBLE_ENTRIES(F) \
    std::array { _juvd##F, _juvd##F##_50, _juvd##F##_26 }
#define SINGLE_ENTRIES(F) \
    std::array { _juvs##F, _juvs##F##_21, _juvs##F##_11 }
#define CHECK_DOUBLE(F, REFERENCE, ...) accuracy::check<double>("d" #F, DOUBLE_ENTRIES(F), REFERENCE, {__VA_ARGS__})
#define CHECK_SINGLE(F, REFERENCE, ...) accuracy::check<float>("s" #F, SINGLE_ENTRIES(F), REFERENCE, {__VA_ARGS__})

}  // namespace accuracy
