// The task: creation, edits, queries, and what happens without memory.
#include <cmath>

#include "df/fixture.hpp"
#include "memory.hpp"

namespace {

// Checks the task's entries by status code, by what queries return afterwards, and by the count of
// live blocks. Most tests start from a fixture task with three functions at the four sites of X,
// whose values lie one function after another in Y. Two globals are shared by the tests: blocks,
// which must be back at zero once a task is gone, and allocations_left, which makes allocations
// fail after a given number. A test that lowers the limit relies on its being lifted again before
// the next one starts.
const double X[] = {0, 1, 2, 3}, Y[12] = {};

// The task is deleted in TearDown rather than by its destructor, so that the block count can be
// compared while the test can still fail.
struct TaskTest : testing::Test {
    Task task;
    double c[60] = {};
    void SetUp() override {
        // Reset before creation, so the count covers this task alone.
        blocks = 0;
        ASSERT_EQ(wex_df_kernel_dNewTask1D(&task.task, 4, X, 0, 3, Y, 0, 0), DF_OK);
    }
    void TearDown() override {
        // A test may end with the limit still at zero, as EditsWithoutMemory does, and it would
        // otherwise carry over to later tests.
        allocations_left = INT64_MAX;
        EXPECT_EQ(wex_df_kernel_DeleteTask(&task.task), DF_OK);
        // The first delete sets the handle to null, so a second is reported instead of releasing
        // twice.
        EXPECT_EQ(wex_df_kernel_DeleteTask(&task.task), DF_NULL_TASK);
        EXPECT_EQ(blocks, 0);
    }
    const void* pointer(std::int64_t id, std::int64_t index) {
        // A non-null start value, so that an expected nullptr proves the query wrote it.
        void* result = this;
        EXPECT_EQ(wex_df_kernel_dQueryIdxPtr(task, id, index, &result), DF_OK);
        return result;
    }
    std::int32_t integer(std::int64_t id) {
        // The second element is a guard: a 64-bit write would overwrite its -7.
        std::int32_t result[2] = {-7, -7};
        EXPECT_EQ(wex_df_kernel_iQueryVal(task, id, result), DF_OK);
        EXPECT_EQ(result[1], -7);
        return result[0];
    }
};

TEST(NewTask, FirstFailingCheckDecides) {
    struct Case {
        std::int64_t nx;
        const double* x;
        std::int64_t xhint, ny;
        const double* y;
        std::int64_t yhint;
        std::int32_t status;
    };
    // A case keeps the faults of the later ones and mends those before it, so the status shows
    // which check came first. With nx = 4 and X given, the hint 3 is reported although y is null
    // and yhint is 7.
    for (Case c : {Case{1, nullptr, 3, 1, nullptr, 7, DF_BAD_NX}, Case{4, nullptr, 3, 1, nullptr, 7, DF_BAD_X},
                   Case{4, X, 3, 1, nullptr, 7, DF_BAD_XHINT}, Case{4, X, 0, 1, nullptr, 7, DF_BAD_Y},
                   Case{4, X, 0, 0, Y, 7, DF_BAD_NY}, Case{4, X, 0, -1, Y, 7, DF_BAD_NY},
                   Case{4, X, 0, 1, Y, 7, DF_BAD_YHINT}}) {
        DFTask* task = nullptr;
        EXPECT_EQ(wex_df_kernel_dNewTask1D(&task, c.nx, c.x, c.xhint, c.ny, c.y, c.yhint, 0), c.status);
        EXPECT_EQ(task, nullptr);
    }
    EXPECT_EQ(wex_df_kernel_dNewTask1D(nullptr, 4, X, 0, 1, Y, 0, 0), DF_NULL_TASK);
}

TEST(NewTask, WithoutMemoryNothingIsLeft) {
    blocks = 0;
    // Creation must fail with no allocation and with just one, so the second pass checks that the
    // block already obtained is given back.
    for (int allowed = 0; allowed < 2; ++allowed) {
        allocations_left = allowed;
        DFTask* task = nullptr;
        EXPECT_EQ(wex_df_kernel_dNewTask1D(&task, 4, X, 0, 3, Y, 0, 0), DF_NO_MEMORY) << allowed;
        EXPECT_EQ(task, nullptr);
        EXPECT_EQ(blocks, 0);
    }
    allocations_left = INT64_MAX;
}

// Sites that do not ascend, or lie too near or too far for a number, are no error, and a search stays within them.
TEST(NewTask, AnyPartitionIsSafe) {
    std::vector<double> x(20000);
    for (std::vector<double> ends : {std::vector<double>{0, 0}, {0, 1e-320}, {-1e308, 1e308}, {1, 0}, {0, NAN}}) {
        // Sites grow as squares, then the last is replaced. With ends {0, 0} they climb to 19998 *
        // 19998, about 4e8, and drop back to 0. From -1e308 the squares are lost in rounding, so
        // all sites but the last are equal, and the full width of 2e308 overflows a double.
        for (std::size_t i = 0; i < x.size(); ++i) x[i] = ends[0] + double(i) * i;
        x.back() = ends[1];
        Task task;
        EXPECT_EQ(wex_df_kernel_dNewTask1D(&task.task, x.size(), x.data(), 0, 0, nullptr, 0, 0), DF_OK);
        const double sites[] = {0, 0.5, 5e307, NAN};
        std::int32_t cells[4];
        EXPECT_EQ(wex_df_kernel_dDFSearch1D(task, 0, 4, sites, 0, nullptr, cells, nullptr, nullptr, nullptr), DF_OK);
        // Both ends are allowed: 0 and the number of sites, here 20000. NaN compares with nothing,
        // yet its cell must be in range too.
        for (std::int32_t cell : cells) EXPECT_TRUE(cell >= 0 && cell <= std::int32_t(x.size())) << cell;
    }
}

TEST_F(TaskTest, PointersFollowTheLayout) {
    EXPECT_EQ(pointer(DF_Y, 2), Y + 8);
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, 4, 0, 2, nullptr, 0, nullptr, c, 0), DF_OK);
    // Function 2 starts after two functions of 3 cells with 4 coefficients: 2 * 3 * 4 = 24.
    EXPECT_EQ(pointer(DF_COEFFICIENTS, 2), c + 24);
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, 3, 1, 2, nullptr, 0, nullptr, c, 0), DF_OK);
    // Again 24, by another route: type 1 has one cell more, so 2 * 4 * 3.
    EXPECT_EQ(pointer(DF_COEFFICIENTS, 2), c + 24);
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, 3, 1, 2, nullptr, 0, nullptr, c, DF_VALUES_APART), DF_OK);
    // With values apart, one pointer cannot tell where the other functions lie, so they stay null
    // until set by index.
    EXPECT_EQ(pointer(DF_COEFFICIENTS, 1), nullptr);
    EXPECT_EQ(wex_df_kernel_dEditIdxPtr(task, DF_COEFFICIENTS, 1, c + 5), DF_OK);
    EXPECT_EQ(pointer(DF_COEFFICIENTS, 1), c + 5);

    EXPECT_EQ(wex_df_kernel_iEditVal(task, DF_NY, 2), DF_OK);
    EXPECT_EQ(pointer(DF_Y, 1), Y + 4);
    // Changing the number of functions drops the pointers set one by one; c + 5 is gone.
    EXPECT_EQ(pointer(DF_COEFFICIENTS, 1), nullptr);
    EXPECT_EQ(wex_df_kernel_iEditVal(task, DF_YHINT, DF_VALUES_BY_SITE), DF_OK);
    void* result;
    // Stored by site, a function's values are not contiguous, so no single pointer describes them.
    // The whole array can still be queried.
    EXPECT_EQ(wex_df_kernel_dQueryIdxPtr(task, DF_Y, 0, &result), DF_BAD_YHINT);
    EXPECT_EQ(wex_df_kernel_dQueryPtr(task, DF_Y, &result), DF_OK);
    EXPECT_EQ(result, Y);
}

TEST_F(TaskTest, SinglePrecisionSteps) {
    const float x[] = {0, 1}, y[6] = {};
    Task single;
    ASSERT_EQ(wex_df_kernel_sNewTask1D(&single.task, 2, x, 0, 3, y, 0, 1), DF_OK);
    void* result;
    EXPECT_EQ(wex_df_kernel_sQueryIdxPtr(single, DF_Y, 2, &result), DF_OK);
    EXPECT_EQ(result, y + 4);
    // Starts with all bits set: a 32-bit write would leave half of them and not read as 3. This
    // task, created with a last argument of 1, returns 64-bit integers, unlike the fixture's.
    std::int64_t wide = -1;
    EXPECT_EQ(wex_df_kernel_iQueryVal(single, DF_NY, &wide), DF_OK);
    EXPECT_EQ(wide, 3);
}

TEST_F(TaskTest, IntegersAreChecked) {
    struct Case {
        std::int64_t id, good, bad;
        std::int32_t status;
    };
    for (Case k :
         {Case{DF_NX, 3, 1, DF_BAD_NX}, Case{DF_XHINT, 2, 3, DF_BAD_XHINT}, Case{DF_NY, 2, 0, DF_BAD_NY},
          Case{DF_YHINT, 16, 64, DF_BAD_YHINT}, Case{DF_ORDER, 0, -1, DF_BAD_ORDER}, Case{DF_TYPE, 9, 6, DF_BAD_TYPE},
          Case{DF_IC_TYPE, 24, 4, DF_BAD_IC_TYPE}, Case{DF_BC_TYPE, 99, -1, DF_BAD_BC_TYPE},
          Case{DF_COEFFICIENT_HINT, 128, 1, DF_BAD_COEFFICIENT_HINT}, Case{DF_CHECK_FLAG, 1, 2, DF_BAD_CHECK_FLAG}}) {
        // The good value goes in first, so that the check after the refused one shows the setting
        // was kept. Changes add up over the cases, as they share one task.
        EXPECT_EQ(wex_df_kernel_iEditVal(task, k.id, k.good), DF_OK) << k.id;
        EXPECT_EQ(wex_df_kernel_iEditVal(task, k.id, k.bad), k.status) << k.id;
        EXPECT_EQ(integer(k.id), k.good);
    }
    EXPECT_EQ(wex_df_kernel_iEditVal(task, 24, 0), DF_BAD_ID);
}

TEST_F(TaskTest, SplineSettingsAreStoredInGroups) {
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, -1, 0, 2, nullptr, 0, nullptr, c, 0), DF_BAD_ORDER);
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, 2, -1, 2, nullptr, 0, nullptr, c, 0), DF_BAD_TYPE);
    // Order and type are checked together before either is stored, so the valid order 2 is not
    // kept.
    EXPECT_EQ(integer(DF_ORDER), 0);
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, 4, 0, 12, nullptr, 0, nullptr, c, 0), DF_BAD_BC);
    // Here the order passed and was stored before the boundary condition failed for lack of
    // values. A failed call can thus leave earlier groups changed.
    EXPECT_EQ(integer(DF_ORDER), 4);
    EXPECT_EQ(integer(DF_BC_TYPE), 0);
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, 4, 0, 2, nullptr, 8, nullptr, c, 0), DF_BAD_IC);
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, 4, 0, 2, nullptr, 0, X, c, 0), DF_BAD_IC_TYPE);
    EXPECT_EQ(integer(DF_BC_TYPE), 2);
}

TEST_F(TaskTest, BadPointersAndIndices) {
    double value;
    EXPECT_EQ(wex_df_kernel_dEditPtr(task, DF_X, nullptr), DF_BAD_X);
    EXPECT_EQ(wex_df_kernel_dEditPtr(task, DF_COEFFICIENTS, nullptr), DF_BAD_COEFFICIENTS);
    EXPECT_EQ(wex_df_kernel_dEditPtr(task, 6, &value), DF_BAD_ID);
    // Three functions have indices 0 to 2.
    EXPECT_EQ(wex_df_kernel_dEditIdxPtr(task, DF_Y, 3, &value), DF_BAD_INDEX);
    // Index 0 is in range; the refusal comes from the task having no coefficients yet.
    EXPECT_EQ(wex_df_kernel_dEditIdxPtr(task, DF_COEFFICIENTS, 0, &value), DF_BAD_COEFFICIENTS);
    EXPECT_EQ(wex_df_kernel_dQueryPtr(task, DF_X, nullptr), DF_NO_RESULT);
}

// No memory holds so many sites or coefficients.
TEST_F(TaskTest, ImpossibleSizes) {
    constexpr std::int64_t ORDER = std::int64_t(1) << 62;
    Task huge;
    for (std::int64_t yhint : {DF_VALUES_BY_FUNCTION, DF_VALUES_BY_SITE, DF_VALUES_APART}) {
        EXPECT_EQ(wex_df_kernel_dNewTask1D(&huge.task, INT64_MAX, X, DF_UNIFORM_PARTITION, 1, Y, yhint, 0),
                  DF_NO_MEMORY);
        EXPECT_EQ(huge.task, nullptr);
    }
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, ORDER, 0, 2, nullptr, 0, nullptr, c, 0), DF_NO_MEMORY);
    EXPECT_EQ(wex_df_kernel_dEditPPSpline1D(task, 4, 0, 2, nullptr, 0, nullptr, c, 0), DF_OK);
    EXPECT_EQ(wex_df_kernel_iEditVal(task, DF_ORDER, ORDER), DF_NO_MEMORY);
    EXPECT_EQ(wex_df_kernel_iEditVal(task, DF_NX, INT64_MAX), DF_NO_MEMORY);
    EXPECT_EQ(integer(DF_ORDER), 4);
    EXPECT_EQ(integer(DF_NX), 4);
    // Coefficients that would just fit leave no room for what a construction needs.
    EXPECT_EQ(wex_df_kernel_iEditVal(task, DF_XHINT, DF_UNIFORM_PARTITION), DF_OK);
    // One function only, or the next size would already be refused.
    EXPECT_EQ(wex_df_kernel_iEditVal(task, DF_NY, 1), DF_OK);
    // Order 4 in doubles takes 32 bytes a cell, so this count stays just below 2^63 bytes.
    EXPECT_EQ(wex_df_kernel_iEditVal(task, DF_NX, INT64_MAX / 32), DF_OK);
    EXPECT_EQ(wex_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, nullptr), DF_NO_MEMORY);
}

TEST_F(TaskTest, EditsWithoutMemory) {
    ASSERT_EQ(wex_df_kernel_dEditPPSpline1D(task, 4, 0, 2, nullptr, 0, nullptr, c, 0), DF_OK);
    for (int allowed = 0; allowed < 2; ++allowed) {  // the task stays as it was
        // Set anew in each pass, since the edit uses the allowance up.
        allocations_left = allowed;
        EXPECT_EQ(wex_df_kernel_iEditVal(task, DF_NY, 2), DF_NO_MEMORY);
        EXPECT_EQ(integer(DF_NY), 3);
        EXPECT_EQ(pointer(DF_COEFFICIENTS, 2), c + 24);
    }
    // Lifted so that the next refusal can come only from the size, whose 2^64 bytes would wrap to
    // 0 in 64 bits.
    allocations_left = INT64_MAX;
    EXPECT_EQ(wex_df_kernel_iEditVal(task, DF_NY, std::int64_t(1) << 61), DF_NO_MEMORY);  // 2^64 bytes of pointers
    EXPECT_EQ(integer(DF_NY), 3);
    allocations_left = 0;
    EXPECT_EQ(wex_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, nullptr), DF_NO_MEMORY);
    double y[12];
    EXPECT_EQ(wex_df_kernel_dEditPtr(task, DF_Y, y), DF_NO_MEMORY);
    void* result;
    // Unlike the edit of DF_NY, a failed change of the values keeps neither the old pointer nor
    // the new one.
    EXPECT_EQ(wex_df_kernel_dQueryPtr(task, DF_Y, &result), DF_BAD_Y);
}

}  // namespace
