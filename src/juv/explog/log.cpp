// Logarithms: natural, to base 10, and ln(1 + x).
#include "frame/dispatch.hpp"
#include "juv/explog/logarithm.hpp"
#include "juv/kernel.hpp"
#include "juv/math/failures.hpp"

namespace juv {
namespace {

template <const quad& FACTOR>
constexpr auto exact = [](auto x, auto& special) {
    special = not_positive(x);
    return exact_logarithm<FACTOR>(Reduced<decltype(x), close_to<FACTOR>>(x));
};
template <const quad& FACTOR, int TERMS>
constexpr auto fast = [](auto x, auto& special) {
    special = not_positive(x);
    const Reduced y(x);
    return fast_logarithm<FACTOR, TERMS>(y, y.r);
};

// Of every positive number, infinities and NaNs included.
template <const quad& FACTOR>
constexpr auto of_any_size = [](auto x, auto& special) {
    const auto y = exact_logarithm<FACTOR>(reduced_size<close_to<FACTOR>>(x, special));
    const auto result = select(special, x + x, y);
    special = x <= 0;
    return result;
};

// What is left: the pole and numbers below it.
template <int POLE, bool REPORTS_POLE = true>
constexpr auto below_domain = [](auto x, auto& r) {
    if (x < POLE) return outside_domain(x, r);
    r = -std::numeric_limits<decltype(x)>::infinity();
    if (REPORTS_POLE) return Status::singularity;
    HeldExceptions::add(Status::singularity);  // the flag alone
    return Status::ok;
};

constexpr auto exact_1p = [](auto x, auto& special) {
    const OnePlus y(x);
    special = y.special();
    return copysign(exact_logarithm<NATURAL>(y.reduced, y.tail), x);
};
template <int TERMS>
constexpr auto fast_1p = [](auto x, auto& special) {
    const OnePlus y(x);
    special = y.special();
    return copysign(fast_logarithm<NATURAL, TERMS>(y.reduced, y.reduced.r + y.tail), x);
};

}  // namespace

JUV_KERNELS(sLn, 1.043f, 1.572f, 0.908f, kernel<fast<NATURAL, 3>, of_any_size<NATURAL>, below_domain<0>, "vsLn">,
            kernel<exact<NATURAL>, of_any_size<NATURAL>, below_domain<0>, "vsLn">,
            kernel<fast<NATURAL, 1>, of_any_size<NATURAL>, below_domain<0, false>, "vsLn">)
JUV_KERNELS(dLn, 2.783f, 3.11f, 2.191f, kernel<fast<NATURAL, 8>, of_any_size<NATURAL>, below_domain<0>, "vdLn">,
            kernel<exact<NATURAL>, of_any_size<NATURAL>, below_domain<0>, "vdLn">,
            kernel<fast<NATURAL, 4>, of_any_size<NATURAL>, below_domain<0>, "vdLn">)
JUV_KERNELS(sLog10, 1.043f, 1.828f, 0.95f, kernel<fast<DECIMAL, 3>, of_any_size<DECIMAL>, below_domain<0>, "vsLog10">,
            kernel<exact<DECIMAL>, of_any_size<DECIMAL>, below_domain<0>, "vsLog10">,
            kernel<fast<DECIMAL, 1>, of_any_size<DECIMAL>, below_domain<0>, "vsLog10">)
JUV_KERNELS(dLog10, 2.827f, 3.17f, 2.176f, kernel<fast<DECIMAL, 8>, of_any_size<DECIMAL>, below_domain<0>, "vdLog10">,
            kernel<exact<DECIMAL>, of_any_size<DECIMAL>, below_domain<0>, "vdLog10">,
            kernel<fast<DECIMAL, 4>, of_any_size<DECIMAL>, below_domain<0>, "vdLog10">)
JUV_KERNELS(sLog1p, 2.207f, 2.26f, 1.763f, kernel<fast_1p<4>, of_any_size<NATURAL>, below_domain<-1>, "vsLog1p">,
            kernel<exact_1p, of_any_size<NATURAL>, below_domain<-1>, "vsLog1p">,
            kernel<fast_1p<1>, of_any_size<NATURAL>, below_domain<-1>, "vsLog1p">)
JUV_KERNELS(dLog1p, 3.32f, 4.335f, 2.721f, kernel<fast_1p<8>, of_any_size<NATURAL>, below_domain<-1>, "vdLog1p">,
            kernel<exact_1p, of_any_size<NATURAL>, below_domain<-1>, "vdLog1p">,
            kernel<fast_1p<4>, of_any_size<NATURAL>, below_domain<-1>, "vdLog1p">)

}  // namespace juv
