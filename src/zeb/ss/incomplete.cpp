// With K, the inverse of the covariance: given the others, some variables m have the covariance K_mm^-1 and the mean
// mean_m - K_mm^-1 K_mo (x_o - mean_o). Few variables are missing in most observations, so K_mm is small.
#include "zeb/ss/incomplete.hpp"

#include <numeric>
#include <utility>
#include <vector>

#include "zeb/ss/covariance.hpp"

namespace ss {
namespace {

using i64 = std::int64_t;
using u64 = std::uint64_t;

class Conditional {
    // Stands for the variance of constants.
    static constexpr double LEAST_VARIANCE = std::numeric_limits<double>::min();

    const NormalLaw& law;
    const i64 p = law.p;
    const double lost = 4 * rounding<double>(p);  // the part of a variance that can be lost in rounding
    const Eigen::Map<const Column<double>> mean{law.mean.data(), p};
    Matrix<double> inverse;  // K
    // Of the pattern: the missing variables, and an upper triangular root of their covariance.
    i64 count = 0;
    std::vector<i64> variable = std::vector<i64>(p);
    Matrix<double> root{p, p}, covariance{p, p};
    Column<double> deviation{p}, x{p};

    // x becomes root' x, or root x.
    void multiply_transposed() {
        for (i64 i = count - 1; i >= 0; --i) x[i] = root.col(i).head(i + 1).dot(x.head(i + 1));
    }
    void multiply() {
        for (i64 i = 0; i < count; ++i) {
            x.head(i) += x[i] * root.col(i).head(i);
            x[i] *= root(i, i);
        }
    }
    // One more missing variable: a column s (-A^-1 a, 1) of the root, where K_mm gets the column (a, b) beside A, and
    // 1 / s^2 is b - a' A^-1 a.
    void append(i64 j) {
        for (i64 k = 0; k < count; ++k) x[k] = inverse(variable[k], j);
        multiply_transposed();
        const double scale = 1 / std::sqrt(inverse(j, j) - x.head(count).squaredNorm());
        multiply();
        root.col(count).head(count) = -scale * x.head(count);
        root(count, count) = scale;
        variable[count++] = j;
    }

  public:
    explicit Conditional(const NormalLaw& law) : law(law) { root.setZero(); }

    int invert() {
        // So much more variance makes any covariance matrix invertible, and changes nothing else.
        inverse = Eigen::Map<const Matrix<double>>(law.covariance.data(), p, p);
        inverse.diagonal() = (inverse.diagonal() * (1 + lost)).cwiseMax(LEAST_VARIANCE);
        if (ss::invert(p, inverse.data())) return ZEB_SS_IMPUTATION_FACTORS_FAILED;
        for (i64 i = 0; i < p; ++i)
            for (i64 j = 0; j < i; ++j) inverse(i, j) = inverse(j, i);
        return ZEB_SS_OK;
    }

    // Neighbours share many of the first variables, and with them the first columns of the root.
    void arrange(const u64* mask) {
        const i64 before = std::exchange(count, 0);
        bool same = true;
        for (i64 j = 0; j < p; ++j) {
            if (!(mask[j / 64] >> j % 64 & 1)) continue;
            same = same && count < before && variable[count] == j;
            if (same)
                ++count;
            else
                append(j);
        }
    }
    i64 missing() const { return count; }
    // Whether no missing value follows from the others, or is that of a constant. 1 / inverse(j, j) is what all
    // other variables leave of a variance.
    bool is_definite() const {
        return std::all_of(variable.begin(), variable.begin() + count, [&](i64 j) {
            const double variance = law.covariance[j * p + j];
            return variance >= LEAST_VARIANCE && inverse(j, j) * variance * 10 * lost < 1;
        });
    }

    // Fills in the expected values and, given as many normal numbers as values are missing, random ones.
    void fill(double* row, const double* normal = nullptr) {
        deviation = ColumnView<double>(row, p) - mean;
        for (i64 i = 0; i < count; ++i) deviation[variable[i]] = 0;
        for (i64 i = 0; i < count; ++i) x[i] = -inverse.col(variable[i]).dot(deviation);
        multiply_transposed();
        for (i64 i = 0; normal && i < count; ++i) x[i] += normal[i];
        multiply();
        for (i64 i = 0; i < count; ++i) row[variable[i]] = mean[variable[i]] + x[i];
    }
    // The covariance of the missing values, `times` times.
    void add_covariance(double times, double* products) {
        const auto triangle = root.topLeftCorner(count, count);
        MatrixView<double> sum(covariance.data(), count, count);
        sum.noalias() = triangle * triangle.transpose();
        for (i64 i = 0; i < count; ++i)
            for (i64 j = 0; j <= i; ++j) products[variable[i] * p + variable[j]] += times * sum(i, j);
    }
};

}  // namespace

template <class T>
Incomplete::Incomplete(const Observations<T>& x, i64 count) : p(x.p), count(count), words((p + 63) / 64) {
    if (!*this) return;
    std::fill_n(masks.data(), count * words, u64(0));
    for (i64 i = 0, k = 0; k < count; ++i) {
        bool complete = true;
        for (i64 j = 0; j < p; ++j) {
            rows[k * p + j] = x.at(i, j);
            if (!is_missing(x.at(i, j))) continue;
            masks[k * words + j / 64] |= u64(1) << j % 64;
            complete = false;
        }
        if (!complete) number[k++] = i;
    }
    std::iota(order.data(), order.data() + count, i64(0));
    // Masks by their first difference: then neighbours share many of the first variables.
    std::sort(order.data(), order.data() + count, [&](i64 a, i64 b) {
        for (i64 w = 0; w < words; ++w) {
            const u64 difference = mask(a)[w] ^ mask(b)[w];
            if (difference) return (mask(a)[w] & difference & -difference) == 0;
        }
        return a < b;
    });
}
template Incomplete::Incomplete(const Observations<double>&, i64);
template Incomplete::Incomplete(const Observations<float>&, i64);

i64 Incomplete::end_of_pattern(i64 k) const {
    const u64* const pattern = mask(order[k]);
    while (++k < count && std::equal(pattern, pattern + words, mask(order[k]))) continue;
    return k;
}

int Incomplete::expect(const NormalLaw& law, double* products) {
    Conditional conditional(law);
    if (const int status = conditional.invert()) return status;
    for (i64 k = 0, end; k < count; k = end) {
        end = end_of_pattern(k);
        conditional.arrange(mask(order[k]));
        for (i64 i = k; i < end; ++i) conditional.fill(&rows[order[i] * p]);
        conditional.add_covariance(double(end - k), products);
    }
    return ZEB_SS_OK;
}

int Incomplete::draw(const NormalLaw& law, NormalDraws& draws) {
    Conditional conditional(law);
    if (const int status = conditional.invert()) return status;
    for (i64 k = 0, end; k < count; k = end) {
        end = end_of_pattern(k);
        conditional.arrange(mask(order[k]));
        if (!conditional.is_definite()) return ZEB_SS_IMPUTATION_FACTORS_FAILED;
        for (i64 i = k; i < end; ++i) {
            const double* const normal = draws.take(conditional.missing());
            if (!normal) return ZEB_SS_IMPUTATION_DRAW_FAILED;
            conditional.fill(&rows[order[i] * p], normal);
        }
    }
    return ZEB_SS_OK;
}

}  // namespace ss
