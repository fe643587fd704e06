// Observations with missing values, and what a normal law of all variables tells of these.
#pragma once
#include <bit>

#include "common/word.hpp"
#include "zeb/ss/normal_draws.hpp"
#include "zeb/ss/sums.hpp"

namespace ss {

// A missing value is a not-a-number with the sign bit and the first bit of the fraction.
template <class T> bool is_missing(T x) {
    return std::bit_cast<wex::Word<T>>(x) >> (std::numeric_limits<T>::digits - 2) == -1;
}

// How much is missing.
struct Gaps {
    wex::Scratch<std::int64_t> complete;               // the numbers of the complete observations
    std::int64_t complete_count = 0, empty_count = 0;  // observations that miss nothing, or everything
    std::int64_t values = 0;                           // that are missing

    template <class T> explicit Gaps(const Observations<T>& x) : complete(x.n) {
        if (!complete) return;
        for (std::int64_t i = 0; i < x.n; ++i) {
            std::int64_t missing = 0;
            for (std::int64_t j = 0; j < x.p; ++j) missing += is_missing(x.at(i, j));
            if (missing == 0) complete[complete_count++] = i;
            empty_count += missing == x.p;
            values += missing;
        }
    }
};

struct NormalLaw {
    std::int64_t p;
    wex::Scratch<double> mean{p}, covariance{p, p};  // the full matrix

    explicit operator bool() const { return mean && covariance; }
};

// Copies of the incomplete observations. Their missing values can be filled in again and again.
class Incomplete {
    const std::int64_t p, count, words;  // `words` make a mask with a bit for each missing variable
    wex::Scratch<std::uint64_t> masks{count, words};
    wex::Scratch<std::int64_t> number{count};  // of each copy's observation
    wex::Scratch<std::int64_t> order{count};   // of the copies: those that miss the same variables are neighbours
    wex::Scratch<double> rows{count, p};

    const std::uint64_t* mask(std::int64_t i) const { return &masks[i * words]; }
    std::int64_t end_of_pattern(std::int64_t k) const;  // k counts in the order of `order`
    // Calls work(i, j, x) for each missing value x, in the order of observations i and variables j.
    template <class Work> void for_each_missing(const Work& work) const {
        for (std::int64_t i = 0; i < count; ++i)
            for (std::int64_t j = 0; j < p; ++j)
                if (mask(i)[j / 64] >> j % 64 & 1) work(number[i], j, rows[i * p + j]);
    }

  public:
    // x has `count` incomplete observations.
    template <class T> Incomplete(const Observations<T>& x, std::int64_t count);
    explicit operator bool() const { return masks && number && order && rows; }
    Observations<double> observations() const { return {rows.data(), count, p, ZEB_SS_BY_OBSERVATION}; }

    // Fills in the values that the law expects beside the others. Adds to products[i p + j], for j <= i, the sum of the
    // covariances of missing values i and j: their products are expected to be so much larger than those of the values
    // filled in. Returns a ZebSSStatus.
    int expect(const NormalLaw& law, double* products);
    // Fills in random values. Returns a ZebSSStatus.
    int draw(const NormalLaw& law, NormalDraws& draws);

    template <class T> void copy_missing(T* to) const {
        for_each_missing([&](std::int64_t, std::int64_t, double x) { *to++ = T(x); });
    }
    template <class T> void put_into(const Observations<T>& x) const {
        for_each_missing([&](std::int64_t i, std::int64_t j, double value) { x.at(i, j) = T(value); });
    }
};

}  // namespace ss
