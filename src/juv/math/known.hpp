// Second formulas of kernels meet many elements that need none: zeros, which flat parts of pictures consist of, and
// missing values.
#pragma once

namespace juv {

// `results` where they are known, elsewhere those of formula(), which is spared where nothing else is marked.
template <class V>
V known_or(typename V::mask known, const V& results, typename V::mask& special, const auto& formula) {
    special = special & ~known;
    if (!special) return results;
    const V computed = formula();
    special = special & ~known;
    return select(known, results, computed);
}

}  // namespace juv
