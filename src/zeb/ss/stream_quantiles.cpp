// Quantiles of data that come in blocks and are not kept.
//
// The summary of a variable has levels of keys; one on level l stands for 2^l observations. When a level is full it is
// sorted, and every second key goes up. That shifts the ranks of others by 2^l at most, and the next time the other
// way. With room for d / accuracy keys on a level after 2^d / accuracy observations, all levels together err by less
// than that part of the observations. The least and the greatest key of a level stay there, so that the extremes of all
// data are never lost.
#include <cmath>
#include <new>

#include "zeb/ss/order.hpp"

namespace ss {
namespace {

using i64 = std::int64_t;
using u64 = std::uint64_t;

// How many keys make a level full after n observations; it never has twice as many.
i64 full_level(double accuracy, i64 n) {
    constexpr double FEWEST = 512;  // shorter ones would be less exact for little time
    const double doublings = std::ceil(std::log2(std::max(accuracy * double(n), 4.0)));
    return 2 * i64(std::clamp(std::ceil(doublings / accuracy / 2), FEWEST / 2, 0x1p60)) + 2;
}

// How many observations there were, and how many keys they left: the same for all variables.
struct Counts {
    i64 seen = 0, keys[64] = {};
    u64 turns = 0;  // a bit for each level: which one of two neighbours goes up next
};

class Summaries {
    i64 levels = 0, room = 0;  // of each variable, and of each level
    wex::Owned<i64> keys;

    i64* level(i64 item, i64 l) const { return &keys[(item * levels + l) * room]; }

    // Halves what is on a full level.
    void compact(Counts& counts, i64 item, i64 l) {
        i64 *const from = level(item, l), *const to = level(item, l + 1) + counts.keys[l + 1];
        const i64 pairs = (counts.keys[l] - 2) / 2, turn = counts.turns >> l & 1;
        sort_keys(from, counts.keys[l]);
        for (i64 i = 0; i < pairs; ++i) to[i] = from[1 + 2 * i + turn];
        std::copy(from + 1 + 2 * pairs, from + counts.keys[l], from + 1);
        counts.keys[l] -= 2 * pairs;
        counts.keys[l + 1] += pairs;
        counts.turns ^= u64(1) << l;
    }

  public:
    const i64 p;
    const double accuracy;
    const Selection selected;
    Counts counts;

    Summaries(const ZebSSTask& task, double accuracy) : p(task.integer(P)), accuracy(accuracy), selected(task) {}

    // Makes room for n more observations. False when there is no memory.
    bool reserve(i64 n) {
        const i64 all = counts.seen + n, new_levels = std::bit_width(u64(all / full_level(accuracy, 0))) + 1,
                  new_room = std::min(2 * full_level(accuracy, all), i64(std::bit_ceil(u64(all))));
        if (new_levels <= levels && new_room <= room) return true;
        wex::Owned<i64> larger(wex::allocate<i64>(selected.size(), new_levels * new_room));
        if (!larger) return false;
        for (i64 item = 0; item < selected.size(); ++item)
            for (i64 l = 0; l < levels; ++l)
                std::copy_n(level(item, l), counts.keys[l], &larger[(item * new_levels + l) * new_room]);
        keys = std::move(larger);
        levels = new_levels;
        room = new_room;
        return true;
    }

    // Takes n observations of one variable into its summary, and returns what `counts` must be when all have done so.
    template <class T> Counts feed(i64 item, const T* values, i64 n) {
        Counts now = counts;
        while (n > 0) {
            const i64 full = full_level(accuracy, now.seen - now.keys[0]), count = std::min(n, full - now.keys[0]);
            std::transform(values, values + count, level(item, 0) + now.keys[0], key<T>);
            values += count;
            n -= count;
            now.seen += count;
            now.keys[0] += count;
            for (i64 l = 0; now.keys[l] >= full; ++l) compact(now, item, l);
        }
        return now;
    }

    i64 most_keys() const { return levels * room; }
    // The quantiles of one variable, with room for all its keys.
    template <class T>
    void estimate(const Counts& now, i64 item, const T* orders, i64 count, T* result, Tagged* sorted) const {
        Tagged* end = sorted;
        for (i64 l = 0; l < levels; ++l)
            for (i64 i = 0; i < now.keys[l]; ++i) *end++ = Tagged(level(item, l)[i], u64(1) << l);
        sort_keys(sorted, end - sorted);
        // Each tag becomes the rank up to which its key stands for the observations.
        for (Tagged* k = sorted + 1; k < end; ++k) k->tag += k[-1].tag;
        for (i64 i = 0; i < count; ++i) {
            const u64 rank = u64(std::max<i64>(Place(orders[i], now.seen).rank, 1));
            result[i] =
                number<T>(std::lower_bound(sorted, end, rank, [](Tagged k, u64 r) { return k.tag < r; })->key());
        }
    }
};

int check(const ZebSSTask& task, const Summaries& summaries) {
    if (task.integer(P) != summaries.p) return ZEB_SS_BAD_P;
    if (summaries.selected.size() == 0) return ZEB_SS_BAD_SELECTION;
    const Selection now(task);
    if (!now) return ZEB_SS_NO_MEMORY;
    const bool known = !task.has(SELECTION) ||
                       std::includes(summaries.selected.begin(), summaries.selected.end(), now.begin(), now.end());
    return known ? ZEB_SS_OK : ZEB_SS_BAD_SELECTION;
}

template <class T>
int take(const ZebSSTask& task, Summaries& summaries, bool estimates, const ThreadServices* services) {
    const i64 n = task.integer(N), count = task.integer(STREAM_ORDER_COUNT);
    const Selection& selected = summaries.selected;
    if (!selected) return ZEB_SS_NO_MEMORY;
    if (selected.size() == 0 || summaries.counts.seen + n == 0) return ZEB_SS_OK;
    if (!summaries.reserve(n)) return ZEB_SS_NO_MEMORY;
    // All memory is there before the first summary changes.
    Counts after;
    const int status = for_each_variable(
        Observations<T>(task), selected.begin(), selected.size(), estimates ? 2 * summaries.most_keys() : 1, services,
        [&](i64 item, const T* values, i64* room) {
            const Counts now = summaries.feed(item, values, n);
            if (estimates)
                summaries.estimate(now, item, task.array<T>(STREAM_ORDERS), count,
                                   task.array<T>(STREAM_QUANTILES) + item * count, reinterpret_cast<Tagged*>(room));
            if (item == 0) after = now;
        });
    if (!status) summaries.counts = after;
    return status;
}

template <class T> int stream_quantiles(ZebSSTask* task, u64, u64 method, const ThreadServices* services) {
    Needs needs(task);
    needs.at_least(0, N);
    if (!needs.status() && task->integer(N) > 0) needs.has(X).layout(X_STORAGE);
    needs.has(STREAM_QUANTILES)
        .has(STREAM_ORDERS)
        .at_least(0, STREAM_ORDER_COUNT)
        .that([&] { return task->has(STREAM_PARAM_COUNT); }, ZEB_SS_NO_STREAM_PARAM_COUNT)
        .that([&] { return task->integer(STREAM_PARAM_COUNT) == 1; }, ZEB_SS_BAD_STREAM_PARAM_COUNT)
        .that([&] { return are_orders(task->array<T>(STREAM_ORDERS), task->integer(STREAM_ORDER_COUNT)); },
              ZEB_SS_BAD_STREAM_ORDER_COUNT)
        .has(STREAM_PARAMS)
        .method(method, ZEB_SS_STREAM_QUANTILES | ZEB_SS_STREAM_FEED)
        .that([&] { return *task->array<T>(STREAM_PARAMS) > 0 && *task->array<T>(STREAM_PARAMS) <= 1; },
              ZEB_SS_BAD_STREAM_ACCURACY)
        .at_least(1, P);
    if (needs.status()) return needs.status();

    const bool first = !task->stream_quantiles;
    if (first) {
        task->stream_quantiles = wex::allocate<Summaries>(1);
        if (!task->stream_quantiles) return ZEB_SS_NO_MEMORY;
        new (task->stream_quantiles) Summaries(*task, double(*task->array<T>(STREAM_PARAMS)));
    }
    auto& summaries = *static_cast<Summaries*>(task->stream_quantiles);
    int status = first ? ZEB_SS_OK : check(*task, summaries);
    if (!status) status = take<T>(*task, summaries, method & ZEB_SS_STREAM_QUANTILES, services);
    // A call that failed leaves no trace.
    if (first && status) __zebSQuantilesFreeBuffers(task);
    return status;
}

}  // namespace
}  // namespace ss

using namespace ss;
ZEB_SS_ENTRIES(StreamQuantiles, stream_quantiles)

void __zebSQuantilesFreeBuffers(ZebSSTask* task) {
    if (!task || !task->stream_quantiles) return;
    auto* const summaries = static_cast<Summaries*>(std::exchange(task->stream_quantiles, nullptr));
    summaries->~Summaries();
    wex_serv_deallocate(summaries);
}
