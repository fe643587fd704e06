#include "df/buckets.hpp"

namespace df {
namespace {

template <class T> void build(DFTask& task) {
    const T* x = static_cast<const T*>(task.x);
    const std::int64_t last = task.nx - 1, count = std::clamp<std::int64_t>(task.nx / 16, 16, DF_MAX_BUCKETS);
    const T scale = 1 / ((x[last] - x[0]) / T(count));
    task.bucket_count = count;
    task.bucket_scale = scale;

    // The first site of a bucket ends the search for the buckets before it, the last one begins it for those behind.
    constexpr std::int64_t UNKNOWN = -1;
    DFSearchBucket* buckets = task.buckets;
    std::fill_n(buckets, count, DFSearchBucket{UNKNOWN, UNKNOWN});
    buckets[0].low = 0;
    for (std::int64_t i = 1; i <= last; ++i) {
        const std::int64_t k = bucket(scale, x[i] - x[0], count);
        if (k == 0) continue;
        if (buckets[k - 1].high == UNKNOWN) buckets[k - 1].high = i;
        buckets[k + 1].low = i;
    }
    buckets[count - 1].high = last;
    for (std::int64_t k = 1; k < count; ++k) {
        if (buckets[k].low == UNKNOWN) buckets[k].low = buckets[k - 1].low;
    }
    for (std::int64_t k = count - 2; k >= 0; --k) {
        if (buckets[k].high == UNKNOWN) buckets[k].high = buckets[k + 1].high;
    }
    buckets[count] = buckets[count - 1];
}

}  // namespace

void build_buckets(DFTask& task) { task.is_double ? build<double>(task) : build<float>(task); }

}  // namespace df
