// Tests and inversion of covariance matrices, and Mahalanobis distances.
#include "zeb/ss/covariance.hpp"

#include <cmath>
#include <type_traits>

#include "zeb/ss/sums.hpp"

namespace ss {
namespace {

using i64 = std::int64_t;

// Whether the least eigenvalue is more than that part of the largest, which is no more than the norm. Such a matrix has
// a Cholesky factor even with slightly smaller variances, which is found much sooner than eigenvalues.
template <class T> bool is_invertible(Matrix<T> matrix, T part) {
    matrix.diagonal().array() -= 2 * part * matrix.norm();
    return factorise<T>(matrix);
}

// A matrix without a negative eigenvalue, but with some that are 0 up to rounding, gets larger variances. Rounding
// makes at most that part of the largest eigenvalue. `rank` is the number of the others.
template <class T> int make_invertible(i64 p, T* elements, T part, i64& rank) {
    if (p < 1) return ZEB_SS_BAD_P;
    rank = p;
    MatrixView<T> matrix(elements, p, p);
    const Matrix<T> full = matrix.template selfadjointView<Eigen::Upper>();
    if (is_invertible(full, part)) return ZEB_SS_OK;
    const Eigen::SelfAdjointEigenSolver<Matrix<T>> solver(full, Eigen::EigenvaluesOnly);
    if (solver.info() != Eigen::Success) return ZEB_SS_EIGENVALUES_FAILED;
    const Column<T>& eigenvalues = solver.eigenvalues();
    const T zero = std::max(part * eigenvalues[p - 1], 1000 * std::numeric_limits<T>::denorm_min());
    const auto least = std::find_if(eigenvalues.begin(), eigenvalues.end(), [=](T value) { return value > zero; });
    rank = eigenvalues.end() - least;
    if (rank == p) return ZEB_SS_OK;
    if (rank > 0) {
        matrix.diagonal().array() += std::max(T(0.01) * *least, 2 * zero);
        return ZEB_SS_OK;
    }
    if (p > 1 || !(eigenvalues[0] >= -zero)) return ZEB_SS_SINGULAR;
    matrix(0, 0) = zero;  // a single variable that doesn't vary
    rank = 1;
    return ZEB_SS_OK;
}
template <class T> int make_invertible(i64 p, T* elements) {
    i64 rank;
    return make_invertible(p, elements, rounding<T>(p), rank);
}

// The standard deviations. Constants count like the variable that varies least.
template <class T> Column<T> deviations(const Matrix<T>& covariance) {
    const Eigen::Array<T, Eigen::Dynamic, 1> roots = covariance.diagonal().cwiseSqrt();
    const T least = (roots > 0).select(roots, std::numeric_limits<T>::infinity()).minCoeff();
    return (roots > 0).select(roots, std::isinf(least) ? T(1) : least);
}

template <class T> Matrix<T> without_units(const Matrix<T>& covariance, const Column<T>& deviations) {
    return (covariance.array().colwise() / deviations.array()).rowwise() / deviations.array().transpose();
}

// Whether a variance has all its digits. Without one, all numbers are the same: zeros, or so large that even their
// neighbours would have squares.
template <class T> bool has_room(T mean, T variance) {
    constexpr T LEAST = std::numeric_limits<T>::min();
    return variance >= LEAST || (variance == 0 && (mean == 0 || least_variance<T>(mean) >= LEAST));
}

template <class T>
int distances_of_range(ZebSSTask* task, std::uint64_t, std::uint64_t, const ThreadServices* services) {
    if (!task) return ZEB_SS_NO_TASK;
    const auto& d = task->distances;
    if (!d.centre || !d.inverse || !d.result) return ZEB_SS_NO_DISTANCE_INPUT;
    const int status = Needs(task).at_least(1, P).at_least(1, N).has(X).has(X_STORAGE).status();
    if (status) return status;
    Observations<T> x(*task);
    x.x = &x.at(d.first, 0);
    x.n = d.end - d.first;
    Matrix<T> root = Eigen::Map<const Matrix<T>>(static_cast<const T*>(d.inverse), x.p, x.p).transpose();
    if (!factorise<T>(root)) return ZEB_SS_FACTORS_FAILED;
    return distances(x, static_cast<const T*>(d.centre), root.template triangularView<Eigen::Lower>(), services,
                     static_cast<T*>(d.result));
}

}  // namespace

template <class T> int whiten(i64 p, const T* mean, T* covariance, i64& dimensions) {
    MatrixView<T> matrix(covariance, p, p);
    for (i64 j = 0; j < p; ++j)
        if (std::is_same_v<T, float> && !has_room(mean[j], matrix(j, j))) return NEEDS_DOUBLES;
    const Column<T> deviation = deviations<T>(matrix);
    matrix = without_units<T>(matrix, deviation);
    // Constants are independent variables with a hundredth of the least variance: what differs from them lies far away.
    const Column<T> variances = matrix.diagonal();
    const i64 constants = (variances.array() == 0).count();
    if (constants < p) matrix.diagonal() = (variances.array() == 0).select(T(0.01), variances);
    const int status = make_invertible(p, covariance, ONLY_ROUNDING<T>, dimensions);
    if (std::is_same_v<T, float> && (status || dimensions < p)) return NEEDS_DOUBLES;
    if (status) return status;
    if (constants < p) dimensions -= constants;
    if (!factorise<T>(matrix)) return ZEB_SS_FACTORS_FAILED;
    Matrix<T> whitening = deviation.cwiseInverse().asDiagonal();
    matrix.template triangularView<Eigen::Lower>().transpose().template solveInPlace<Eigen::OnTheRight>(whitening);
    matrix = whitening;
    return ZEB_SS_OK;
}

template <class T> i64 rank(i64 p, const T* covariance) {
    const Eigen::Map<const Matrix<T>> matrix(covariance, p, p);
    const Matrix<T> correlation = without_units<T>(matrix, deviations<T>(matrix));
    const T part = 16 * rounding<T>(p);
    if (is_invertible(correlation, part)) return p;
    const Column<T> eigenvalues = correlation.template selfadjointView<Eigen::Lower>().eigenvalues();
    return (eigenvalues.array() > part * eigenvalues[p - 1]).count();
}

template <class T> int invert(i64 p, T* elements) {
    if (p < 1) return ZEB_SS_BAD_P;
    MatrixView<T> matrix(elements, p, p);
    Matrix<T> factor = matrix.transpose(), root = Matrix<T>::Identity(p, p);
    if (!factorise<T>(factor)) return ZEB_SS_FACTORS_FAILED;
    factor.template triangularView<Eigen::Lower>().transpose().template solveInPlace<Eigen::OnTheRight>(root);
    matrix.template triangularView<Eigen::Upper>().setZero();
    matrix.template selfadjointView<Eigen::Upper>().rankUpdate(root);
    return ZEB_SS_OK;
}

#define INSTANTIATE(T)                            \
    template int whiten(i64, const T*, T*, i64&); \
    template i64 rank(i64, const T*);             \
    template int invert(i64, T*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace ss

using namespace ss;
ZEB_SS_ENTRIES(MahDistance, distances_of_range)
std::int32_t __zebdTestCovRank(std::int64_t p, double* matrix) {
    return status_of([=] { return make_invertible(p, matrix); });
}
std::int32_t __zebsTestCovRank(std::int64_t p, float* matrix) {
    return status_of([=] { return make_invertible(p, matrix); });
}
std::int32_t __zebdInvCov(std::int64_t p, double* matrix) {
    return status_of([=] { return invert(p, matrix); });
}
std::int32_t __zebsInvCov(std::int64_t p, float* matrix) {
    return status_of([=] { return invert(p, matrix); });
}
