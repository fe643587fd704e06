// Sums over any stretch of a list of numbers, in a time that hardly grows with its length. They come from a binary tree
// of partial sums. Nothing is subtracted: a sum has all its digits beside numbers of any size, infinite ones included.
#pragma once
#include <cstdint>

namespace df {

class RangeSums {
    const double* node;  // node i is the sum of the nodes 2 i and 2 i + 1, number k is node count + k, and node 0 is 0
    std::int64_t count;

  public:
    static std::int64_t nodes(std::int64_t count) { return 2 * count; }
    // Computes the other nodes from the numbers.
    static void add_up(double* node, std::int64_t count) {
        for (std::int64_t i = count - 1; i > 0; --i) node[i] = node[2 * i] + node[2 * i + 1];
        node[0] = 0;
    }
    RangeSums(const double* node, std::int64_t count) : node(node), count(count) {}

    // From number `first` up to the one before `last`. On each level an end takes part when its node is the right half
    // of a pair, or the one after it is; node 0 stands in for the others, since no branch could be foreseen here.
    double operator()(std::int64_t first, std::int64_t last) const {
        double left = 0, right = 0;
        for (std::uint64_t i = first + count, j = last + count; i < j; i = (i + 1) / 2, j /= 2) {
            left += node[i & -(i & 1)];
            right += node[(j - 1) & -(j & 1)];
        }
        return left + right;
    }
};

}  // namespace df
