// Dense linear algebra for all components: the machine's own BLAS and LAPACK, whichever that is, under their standard
// names and with their standard arguments. Matrices lie column by column, lda elements apart.
#pragma once
#include <cstdint>

namespace wex {

// T is double or float. All functions return 0 when they succeed. A size beyond 32 bits, which those libraries don't
// take, gives TOO_LARGE and changes nothing. It can only be a number of observations: a square matrix of that order
// fits no memory.
template <class T> struct [[gnu::visibility("default")]] LinearAlgebra {
    static constexpr int TOO_LARGE = -1000, NO_MEMORY = -1001;

    // c = alpha op(a) op(b) + beta c, an m x n matrix; k is the inner size.
    static int gemm(char transa, char transb, std::int64_t m, std::int64_t n, std::int64_t k, T alpha, const T* a,
                    std::int64_t lda, const T* b, std::int64_t ldb, T beta, T* c, std::int64_t ldc);
    // One triangle of the symmetric c = alpha a a' + beta c ('N') or alpha a' a + beta c ('T').
    static int syrk(char uplo, char trans, std::int64_t n, std::int64_t k, T alpha, const T* a, std::int64_t lda,
                    T beta, T* c, std::int64_t ldc);
    // c = alpha a b + beta c ('L') or alpha b a + beta c ('R'), for a symmetric a of which one triangle is read.
    static int symm(char side, char uplo, std::int64_t m, std::int64_t n, T alpha, const T* a, std::int64_t lda,
                    const T* b, std::int64_t ldb, T beta, T* c, std::int64_t ldc);
    // b = alpha op(a) b ('L') or alpha b op(a) ('R'), for a triangular a; trsm takes the inverse of op(a) in its place.
    static int trmm(char side, char uplo, char trans, char diag, std::int64_t m, std::int64_t n, T alpha, const T* a,
                    std::int64_t lda, T* b, std::int64_t ldb);
    static int trsm(char side, char uplo, char trans, char diag, std::int64_t m, std::int64_t n, T alpha, const T* a,
                    std::int64_t lda, T* b, std::int64_t ldb);
    // The Cholesky factor of a symmetric matrix takes the place of one triangle. Above 0: not positive definite.
    static int potrf(char uplo, std::int64_t n, T* a, std::int64_t lda);
    // From that factor, the same triangle of the inverse.
    static int potri(char uplo, std::int64_t n, T* a, std::int64_t lda);
    // The inverse of a triangular matrix.
    static int trtri(char uplo, char diag, std::int64_t n, T* a, std::int64_t lda);
    // Eigenvalues of a symmetric matrix in ascending order; with jobz 'V' its columns become the eigenvectors.
    static int syevd(char jobz, char uplo, std::int64_t n, T* a, std::int64_t lda, T* eigenvalues);
};

extern template struct LinearAlgebra<double>;
extern template struct LinearAlgebra<float>;

}  // namespace wex
