#include "zeb/ss/sorting.hpp"

namespace ss {
namespace {

constexpr std::int64_t WORTH_VECTORS = 64;

}  // namespace

void sort_keys(std::int64_t* keys, std::int64_t n) {
    if (n < WORTH_VECTORS)
        std::sort(keys, keys + n);
    else
        hwy::Sorter()(keys, std::size_t(n), hwy::SortAscending());
}

void sort_keys(Tagged* keys, std::int64_t n) {
    if (n < WORTH_VECTORS)
        std::sort(keys, keys + n, [](Tagged a, Tagged b) { return std::pair(a.hi, a.lo) < std::pair(b.hi, b.lo); });
    else
        hwy::Sorter()(static_cast<hwy::uint128_t*>(keys), std::size_t(n), hwy::SortAscending());
}

}  // namespace ss
