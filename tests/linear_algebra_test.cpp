// Linear algebra through whatever BLAS and LAPACK the machine has.
#include "core/linear_algebra.hpp"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

namespace {

template <class T> struct LinearAlgebraTest : testing::Test {
    using A = wex::LinearAlgebra<T>;
    static constexpr T TOLERANCE = 200 * std::numeric_limits<T>::epsilon();
    // Both triangles differ, so that the wrong one shows.
    const std::vector<T> upper{4, 9, 9, 1, 3, 9, -2, 0.5, 5}, full{4, 1, -2, 1, 3, 0.5, -2, 0.5, 5};

    // i % 4 == 0 picks the diagonal of a 3 by 3 matrix: elements 0, 4 and 8.
    void expect_identity(const std::vector<T>& a) {
        for (int i = 0; i < 9; ++i) EXPECT_NEAR(a[i], i % 4 == 0, TOLERANCE) << i;
    }
};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(LinearAlgebraTest, Precisions);

TYPED_TEST(LinearAlgebraTest, InvertsSymmetricMatrices) {
    using A = typename TestFixture::A;
    std::vector<TypeParam> inverse = this->upper, product(9);
    ASSERT_EQ(A::potrf('U', 3, inverse.data(), 3), 0);
    // potri fills only the upper triangle, and symm reads only that one, so the 9s left below do
    // not count.
    ASSERT_EQ(A::potri('U', 3, inverse.data(), 3), 0);
    ASSERT_EQ(A::symm('L', 'U', 3, 3, 1, inverse.data(), 3, this->full.data(), 3, 0, product.data(), 3), 0);
    this->expect_identity(product);
    std::vector<TypeParam> indefinite{1, 0, 2, 1};
    // The upper triangle stands for the rows 1, 2 and 2, 1. The second pivot is 1 - 2 * 2 = -3, so
    // potrf stops there and returns 2.
    EXPECT_GT(A::potrf('U', 2, indefinite.data(), 2), 0);
}

TYPED_TEST(LinearAlgebraTest, FindsEigenvectors) {
    using A = typename TestFixture::A;
    std::vector<TypeParam> vectors = this->upper, values(3), a_times_v(9), v_a_v(9);
    // The matrix is replaced by its eigenvectors, one in each column, and the values come in
    // ascending order.
    ASSERT_EQ(A::syevd('V', 'U', 3, vectors.data(), 3, values.data()), 0);
    EXPECT_LT(values[0], values[2]);
    ASSERT_EQ(A::gemm('N', 'N', 3, 3, 3, 1, this->full.data(), 3, vectors.data(), 3, 0, a_times_v.data(), 3), 0);
    ASSERT_EQ(A::gemm('T', 'N', 3, 3, 3, 1, vectors.data(), 3, a_times_v.data(), 3, 0, v_a_v.data(), 3), 0);
    // The product has the eigenvalues on its diagonal. Taking away each value less 1 leaves 1
    // there, so expect_identity can check it.
    for (int i = 0; i < 3; ++i) v_a_v[4 * i] -= values[i] - 1;
    this->expect_identity(v_a_v);
}

TYPED_TEST(LinearAlgebraTest, RefusesSizesBeyond32Bits) {
    using A = typename TestFixture::A;
    TypeParam x = 1, y = 2;
    const std::int64_t huge = (std::int64_t(1) << 32) + 1;  // cut to 32 bits, it would be 1
    // With the size cut to 1, syrk would write 1 * 1 into y and syevd the eigenvalue 1, so a y of
    // 2 shows that neither ran.
    EXPECT_EQ(A::syrk('U', 'N', 1, huge, 1, &x, 1, 0, &y, 1), A::TOO_LARGE);
    EXPECT_EQ(A::syevd('V', 'U', huge, &x, huge, &y), A::TOO_LARGE);
    EXPECT_EQ(y, 2);
}

}  // namespace
