// Powers of one third: the cube root, its reciprocal and its square.
//
// With |x| = 2^e m, 1 <= m < 2, and e p/3 = k + j/3, where j is 0, 1 or 2,
//
//     |x|^(p/3) = 2^k 2^(j/3) m^(p/3) = 2^k t (1 + d)^(p/3),    d = c m - 1,    t = 2^(j/3) / c^(p/3)
//
// for any c. With c near 1/m a short polynomial in d does. A table has such a c, and its t, for each j and each
// combination of the leading bits of m.
#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"
#include "juv/math/fit.hpp"

namespace juv {
namespace {

template <int p> constexpr quad thirds(quad x) {  // x^(p/3)
    const quad root = cbrt_quad(x);
    return p == 1 ? root : p == 2 ? root * root : 1 / root;
}

template <class T, int p> struct Table {
    static constexpr int SIZE = 128 / sizeof(T);  // two registers full
    static constexpr int CELLS = SIZE / 4;        // of m, for each j
    std::array<T, SIZE> c{}, t{};

    // c is 1/m where the cell begins, or one of the next numbers: the one whose t lies closest to a number of type T.
    // That makes t so accurate that it needs no second part.
    constexpr Table() {
        for (int cell = 0; cell < 3 * CELLS; ++cell) {
            const int j = cell / CELLS, i = cell % CELLS, place = index(j, i);
            quad least_error = 1;
            for (int n = 0; n < 32; ++n) {
                const T candidate = T(CELLS) / T(CELLS + i) + T(n) * std::numeric_limits<T>::epsilon();
                const quad exact = cbrt_quad(1 << j) / thirds<p>(candidate), error = exact - T(exact);
                if (error * error < least_error) {
                    least_error = error * error;
                    c[place] = candidate;
                    t[place] = T(exact);
                }
            }
        }
    }

    // Where power() looks: SIZE j/3, rounded, plus the last exponent bits of m, which are ones, and its leading bits.
    static constexpr int index(int j, int i) { return ((SIZE * j + 1) / 3 + 3 * CELLS + i) % SIZE; }
};
template <class T, int p> constexpr Table<T, p> TABLE;

// ((1 + d)^(p/3) - 1) / d with N coefficients.
template <class T, int p, int N>
constexpr auto SERIES = fit<T, N>(0, 1.0 / Table<T, p>::CELLS, [](quad d) { return (thirds<p>(1 + d) - 1) / d; });

template <int p, int N>
constexpr auto power = [](auto x) {
    using V = decltype(x);
    using T = typename V::element;
    constexpr auto& table = TABLE<T, p>;
    constexpr int FRACTION = std::numeric_limits<T>::digits - 1;
    constexpr T ROUNDER = juv::ROUNDER<T, table.SIZE>;

    const V m = abs(getmant(x)), shifted = fma(getexp(x), V(T(p) / 3), V(ROUNDER));
    const auto place = bits(shifted) + (bits(m) >> (FRACTION - std::countr_zero(unsigned(table.CELLS))));
    const V t = lookup(table.t, place), d = fms(lookup(table.c, place), m, V(1));
    const V result = scale(fma(t * d, horner(SERIES<T, p, N>, d), t), shifted - ROUNDER);
    return p == 2 ? result : copysign(result, x);
};

template <int N>
constexpr auto reciprocal = [](auto x, auto& special) {
    special = x == 0;
    return power<-1, N>(x);
};
constexpr auto of_zero = [](auto x, auto& r) {
    r = 1 / x;
    return Status::singularity;
};

}  // namespace

JUV_KERNELS(sCbrt, 1.505f, 1.868f, 1.285f, kernel<power<1, 5>>, kernel<power<1, 2>>)
JUV_KERNELS(dCbrt, 3.283f, 3.856f, 2.259f, kernel<power<1, 12>>, kernel<power<1, 5>>)
JUV_KERNELS(sInvCbrt, 1.572f, 1.928f, 1.332f, kernel<reciprocal<5>, of_zero, "vsInvCbrt">,
            kernel<reciprocal<2>, of_zero, "vsInvCbrt">)
JUV_KERNELS(dInvCbrt, 3.591f, 4.115f, 2.493f, kernel<reciprocal<12>, of_zero, "vdInvCbrt">,
            kernel<reciprocal<6>, of_zero, "vdInvCbrt">)
JUV_KERNELS(sPow2o3, 1.447f, 1.885f, 1.282f, kernel<power<2, 5>>, kernel<power<2, 2>>)
JUV_KERNELS(dPow2o3, 3.092f, 3.456f, 2.187f, kernel<power<2, 12>>, kernel<power<2, 5>>)

}  // namespace juv
