// Size and angle of complex numbers, and the point at an angle on the unit circle: real functions on the two parts.
// They report nothing, and so need no names.
#include "frame/dispatch.hpp"
#include "juv/inverse/arctangent.hpp"
#include "juv/kernel.hpp"
#include "juv/roots/hypotenuse.hpp"
#include "juv/trig/sine.hpp"

namespace juv {
namespace {

// f(y, x) of x + iy.
template <auto f> constexpr auto of_parts = [](auto z, auto& special) { return f(z.im, z.re, special); };
template <auto f, class T> void size(std::int32_t n, const std::complex<T>* a, T* r) {
    kernel<of_parts<f>, of_parts<hypotenuse_of_any>>(n, a, r);
}
template <int TERMS, bool EXACT, class T> void angle(std::int32_t n, const std::complex<T>* a, T* r) {
    kernel<of_parts<angle_of_point<TERMS, EXACT>>, of_parts<angle_of_any_point>>(n, a, r);
}

// cos x + i sin x from a formula that computes both.
template <auto both>
constexpr auto on_circle = []<class V>(V x, auto& special) {
    const auto [sine, cosine] = both(x, special);
    return ComplexVector<V>{cosine, sine};
};
constexpr auto nowhere = []<class T>(T x, std::complex<T>& r) {  // infinities and NaNs
    r = {x - x, x - x};
    return Status::ok;
};
template <auto f, class T> void point(std::int32_t n, const T* a, std::complex<T>* r) {
    kernel<on_circle<f>, on_circle<far<both>>, nowhere, "">(n, a, r);
}

}  // namespace

JUV_KERNELS(cAbs, 1.858f, 2.673f, 1.739f, size<plain_hypotenuse>, size<hypotenuse>, size<plain_hypotenuse>)
JUV_KERNELS(zAbs, 3.873f, 4.681f, 3.393f, size<hypotenuse>, size<fast_hypotenuse>)
JUV_KERNELS(cArg, 3.903f, 4.518f, 2.786f, angle<2, false>, angle<2, true>, angle<2, false>)
JUV_KERNELS(zArg, 8.008f, 9.698f, 7.164f, angle<6, true>, angle<3, false>)
JUV_KERNELS(cCIS, 3.275f, 6.449f, 2.859f, point<fast<fast_both<3, 3>>>, point<near<both>>,
            point<fast<fast_both<2, 2>, true>>)
JUV_KERNELS(zCIS, 6.483f, 7.902f, 5.626f, point<fast<fast_both<6, 6>>>, point<near<both>>,
            point<fast<fast_both<3, 4>, true>>)

}  // namespace juv
