// Rounding to whole numbers. Every result is exact, so one kernel serves all accuracies.
#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"

namespace juv {
namespace {

constexpr auto up = [](auto x) { return ceil(x); };
constexpr auto down = [](auto x) { return floor(x); };
constexpr auto towards_zero = [](auto x) { return trunc(x); };
constexpr auto to_nearest = [](auto x) { return rint(x); };
constexpr auto to_nearest_quietly = [](auto x) { return nearbyint(x); };

// Nearest with halves away from zero: a half that went down to the even neighbour comes up again.
constexpr auto half_away = [](auto x) {
    auto m = abs(x), t = rint(m);
    return copysign(select(m - t == 0.5, t + 1, t), x);
};

// Whole part and fraction; an infinity has the fraction zero.
constexpr auto split_fraction = [](auto x) {
    auto whole = trunc(x);
    return std::pair(whole, copysign(select(whole == x, 0, x - whole), x));
};
constexpr auto fraction = [](auto x) { return split_fraction(x).second; };

}  // namespace

JUV_KERNELS(sCeil, 0.305f, 0.305f, 0.305f, kernel<up>)
JUV_KERNELS(dCeil, 0.368f, 0.368f, 0.368f, kernel<up>)
JUV_KERNELS(sFloor, 0.305f, 0.305f, 0.305f, kernel<down>)
JUV_KERNELS(dFloor, 0.368f, 0.368f, 0.368f, kernel<down>)
JUV_KERNELS(sTrunc, 0.305f, 0.305f, 0.305f, kernel<towards_zero>)
JUV_KERNELS(dTrunc, 0.368f, 0.368f, 0.368f, kernel<towards_zero>)
JUV_KERNELS(sRound, 0.635f, 0.635f, 0.635f, kernel<half_away>)
JUV_KERNELS(dRound, 0.99f, 0.99f, 0.99f, kernel<half_away>)
JUV_KERNELS(sRint, 0.305f, 0.305f, 0.305f, kernel<to_nearest>)
JUV_KERNELS(dRint, 0.368f, 0.368f, 0.368f, kernel<to_nearest>)
JUV_KERNELS(sNearbyInt, 0.305f, 0.305f, 0.305f, kernel<to_nearest_quietly>)
JUV_KERNELS(dNearbyInt, 0.368f, 0.368f, 0.368f, kernel<to_nearest_quietly>)
JUV_KERNELS(sFrac, 0.71f, 0.71f, 0.71f, kernel<fraction>)
JUV_KERNELS(dFrac, 1.14f, 1.14f, 1.14f, kernel<fraction>)
JUV_KERNELS(sModf, 0.63f, 0.63f, 0.63f, kernel<split_fraction>)
JUV_KERNELS(dModf, 1.01f, 1.01f, 1.01f, kernel<split_fraction>)

}  // namespace juv
