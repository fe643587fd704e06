// Sorting the caller's arrays. As everywhere in statistics, not-a-numbers have places in the order.
#include "common/scratch.hpp"
#include "zeb/ss/sorting.hpp"
#include "zeb/ss/task.hpp"

namespace ss {
namespace {

using i64 = std::int64_t;

constexpr i64 FEW = 512;  // are sorted on the stack, in less time than one of them is selected

// Sorts a[0], a[step], a[2 step], ...
template <class T> int sort(i64 n, T* a, i64 step) {
    if (n < 2) return ZEB_SS_OK;
    const wex::Scratch<i64, FEW * sizeof(i64)> keys(n);
    if (!keys) return ZEB_SS_NO_MEMORY;
    for (i64 i = 0; i < n; ++i) keys[i] = key(a[i * step]);
    sort_keys(keys.data(), n);
    for (i64 i = 0; i < n; ++i) a[i * step] = number<T>(keys[i]);
    return ZEB_SS_OK;
}

// The number of rank k comes to its place.
template <class T> T select(i64 n, T* a, i64 k) {
    if (n <= FEW)
        sort(n, a, 1);
    else
        std::nth_element(a, a + k, a + n, [](T x, T y) { return key(x) < key(y); });
    return a[k];
}

}  // namespace
}  // namespace ss

using namespace ss;
double __zebdQSortSelect(std::int64_t n, double* a, std::int64_t k) { return ss::select(n, a, k); }
float __zebsQSortSelect(std::int64_t n, float* a, std::int64_t k) { return ss::select(n, a, k); }
std::int32_t __zebdQSort(std::int64_t n, double* a) { return ss::sort(n, a, 1); }
std::int32_t __zebsQSort(std::int64_t n, float* a) { return ss::sort(n, a, 1); }
std::int32_t __zebdQSortStep(std::int64_t n, double* a, std::int64_t s) { return ss::sort(n, a, s); }
std::int32_t __zebsQSortStep(std::int64_t n, float* a, std::int64_t s) { return ss::sort(n, a, s); }
