// Packing and unpacking, in all types and both integer widths.
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <wex/juv.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <random>
#include <vector>

namespace {

// The functions for elements of type T.
template <class T> struct Functions;
#define PACKING(t, T)                                                                 \
    template <> struct Functions<T> {                                                 \
        static constexpr auto pack_stride = _juv##t##PackI;                           \
        static constexpr auto pack_mask = _juv##t##PackM;                             \
        static constexpr auto pack_index = _juv##t##PackV;                            \
        static constexpr auto unpack_stride = _juv##t##UnpackI;                       \
        static constexpr auto unpack_mask = _juv##t##UnpackM;                         \
        static constexpr auto unpack_index = _juv##t##UnpackV;                        \
        static constexpr auto& pack_mask_table = wex_juv_kernel_##t##PackM_ttab;      \
        static constexpr auto& unpack_index_table = wex_juv_kernel_##t##UnpackV_ttab; \
    };
PACKING(s, float)
PACKING(d, double)
PACKING(c, JuvComplexFloat)
PACKING(z, JuvComplexDouble)

template <class T> struct Packing : testing::Test, Functions<T> {
    static constexpr int N = 1000;
    std::vector<T> a = std::vector<T>(N), y = std::vector<T>(N, T(-1));
    Packing() {
        for (int i = 0; i < N; ++i) a[i] = T(i);
    }
};
using Types = testing::Types<float, double, JuvComplexFloat, JuvComplexDouble>;
TYPED_TEST_SUITE(Packing, Types);

TYPED_TEST(Packing, Strides) {
    for (int n : {1, 3, 4, 5, 8, 41}) {
        for (int stride : {1, 2, -1}) {
            std::vector<TypeParam> packed(n + 1, TypeParam(-1)), unpacked(this->N, TypeParam(-1));
            this->pack_stride(n, &this->a[100], stride, packed.data());
            this->unpack_stride(n, packed.data(), &unpacked[100], stride);
            for (int i = 0; i < n; ++i) {
                ASSERT_EQ(packed[i], this->a[100 + i * stride]) << n << " by " << stride;
                ASSERT_EQ(unpacked[100 + i * stride], packed[i]) << n << " by " << stride;
            }
            EXPECT_EQ(packed[n], TypeParam(-1));
            EXPECT_EQ(std::count(unpacked.begin(), unpacked.end(), TypeParam(-1)), this->N - n);
        }
    }
    auto &a = this->a, &y = this->y;
    this->pack_stride(333, a.data(), 3, y.data());
    EXPECT_TRUE(y[0] == a[0] && y[332] == a[996] && y[333] == TypeParam(-1));
    this->pack_stride(this->N, &a[this->N - 1], -1, y.data());
    EXPECT_TRUE(y[0] == a[this->N - 1] && y[this->N - 1] == a[0]);
    this->unpack_stride(500, a.data(), y.data(), 2);
    EXPECT_TRUE(y[998] == a[499] && y[999] == a[0]);
    this->unpack_stride(this->N, a.data(), y.data(), 0);
    EXPECT_TRUE(y[0] == a[this->N - 1]);  // the last one stays
    this->pack_stride(-3, a.data(), 1, y.data());
    EXPECT_TRUE(y[0] == a[this->N - 1]);
}

TYPED_TEST(Packing, MasksAreInverse) {
    auto &a = this->a, &y = this->y;
    std::mt19937 random(1);
    std::vector<std::int32_t> mask(this->N);
    for (auto& entry : mask) entry = random() % 2 ? std::int32_t(0x80000000) : 0;
    const auto set = this->N - std::count(mask.begin(), mask.end(), 0);
    this->pack_mask(this->N, a.data(), mask.data(), y.data());
    EXPECT_EQ(y[set], TypeParam(-1));
    std::vector<TypeParam> back(this->N, TypeParam(-2));
    this->unpack_mask(this->N, y.data(), back.data(), mask.data());
    for (int i = 0; i < this->N; ++i) ASSERT_EQ(back[i], mask[i] ? a[i] : TypeParam(-2)) << i;
}

// Between two pages that nobody may read.
template <class T> struct GuardedPage {
    static constexpr std::size_t PAGE = 4096, COUNT = PAGE / sizeof(T);
    void* const pages = mmap(nullptr, 3 * PAGE, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    T* const elements = reinterpret_cast<T*>(static_cast<char*>(pages) + PAGE);
    GuardedPage() { mprotect(elements, PAGE, PROT_READ | PROT_WRITE); }
    ~GuardedPage() { munmap(pages, 3 * PAGE); }
};

TYPED_TEST(Packing, ElementsOutsideTheMaskAreNeverRead) {
    const GuardedPage<TypeParam> page;
    const int count = page.COUNT, beyond = 21, n = beyond + count + beyond;
    std::vector<std::int32_t> mask(n);
    for (int i = 0; i < count; ++i) page.elements[i] = TypeParam(i), mask[beyond + i] = 1;
    std::vector<TypeParam> y(count + 1, TypeParam(-1));
    this->pack_mask(n, page.elements - beyond, mask.data(), y.data());
    for (int i = 0; i < count; ++i) ASSERT_EQ(y[i], TypeParam(i));
    EXPECT_EQ(y[count], TypeParam(-1));
}

TYPED_TEST(Packing, Indices) {
    auto &a = this->a, &y = this->y;
    const std::int32_t index[] = {7, 7, -1, 0};
    this->pack_index(4, &a[1], index, y.data());
    EXPECT_TRUE(y[0] == a[8] && y[1] == a[8] && y[2] == a[0] && y[3] == a[1]);
    this->unpack_index(4, &a[1], &y[10], index);
    EXPECT_TRUE(y[17] == a[2] && y[9] == a[3] && y[10] == a[4]);  // the later of two stays
}

TYPED_TEST(Packing, WideIntegersThroughTheTables) {
    using T = TypeParam;
    auto &a = this->a, &y = this->y;
    const std::int64_t mask[] = {0, std::int64_t(1) << 40, 0, 1}, index[] = {5, 6, 7};
    auto pack = reinterpret_cast<void (*)(std::int64_t, const T*, const void*, T*, std::int32_t)>(
        this->pack_mask_table.slot[1]);
    auto unpack = reinterpret_cast<void (*)(std::int64_t, const T*, T*, const void*, std::int32_t)>(
        this->unpack_index_table.slot[1]);
    pack(4, a.data(), mask, y.data(), 0);
    EXPECT_TRUE(y[0] == a[1] && y[1] == a[3] && y[2] == T(-1));
    unpack(3, a.data(), y.data(), index, 0);
    EXPECT_TRUE(y[5] == a[0] && y[7] == a[2]);
}

TEST(Packing, BitsArriveUnchanged) {
    const std::uint64_t signalling = 0x7FF0000000000001;
    const double a = std::bit_cast<double>(signalling);
    double y;
    _juvdPackI(1, &a, 1, &y);
    EXPECT_EQ(std::bit_cast<std::uint64_t>(y), signalling);
}

}  // namespace
