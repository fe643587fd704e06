// Powers of a third: x^(1/3), x^(-1/3) and x^(2/3). With P the numerator and x = 2^e z, z c = 1 + r,
//
//   |x|^(P/3) = 2^q 2^(k/3) c^(-P/3) (1 + r)^(P/3)      P e = 3 q + k, k = -1, 0 or 1
//
// Tables have the two factors in the middle, and a short polynomial does the rest.
#include "frame/dispatch.hpp"
#include "juv/kernel.hpp"
#include "juv/math/fit.hpp"
#include "juv/math/reduced.hpp"
#include "juv/math/two_part.hpp"

namespace juv {
namespace {

// A table in two parts.
template <class T, std::size_t N> struct TwoPartTable {
    std::array<T, N> high{}, low{};
    template <class F> constexpr explicit TwoPartTable(F f) {
        for (std::size_t i = 0; i < N; ++i) {
            high[i] = T(f(int(i)));
            low[i] = T(f(int(i)) - high[i]);
        }
    }
};

template <class T, int P> struct Thirds {
    // 2^(k/3) at k mod 8
    static constexpr TwoPartTable<T, 16> REMAINDER{[](int k) {
        constexpr quad CUBE_ROOT = exp_quad(-ln_quad(0.5) / 3);
        return k % 8 == 1 ? CUBE_ROOT : k % 8 == 7 ? 1 / CUBE_ROOT : quad(1);
    }};
    static constexpr TwoPartTable<T, Reciprocals<T>::N> RECIPROCAL{
        [](int j) { return exp_quad(-ln_quad(Reciprocals<T>::TABLE[j]) * P / 3); }};

    // ((1 + r)^(P/3) - 1) / r
    template <int TERMS>
    static constexpr auto SERIES = fit<T, TERMS>(-Reciprocals<T>::LIMIT, Reciprocals<T>::LIMIT, [](quad r) {
        return series(r, [](int i) {
            quad binomial = 1;
            for (int n = 0; n <= i; ++n) binomial *= (quad(P) / 3 - n) / (n + 1);
            return binomial;
        });
    });
};

// EXACT carries the product of the tables' factors in two parts.
template <int P, int TERMS, bool EXACT, class V> V third(V x) {
    using T = typename V::element;
    using Table = Thirds<T, P>;
    // A sum with this number is rounded to a whole number, which stands in its last bits.
    constexpr T ROUNDER = T(1.5) / std::numeric_limits<T>::epsilon();
    const Reduced<V> y(abs(x));
    const V exponent = y.e * P, t = fma(exponent, V(T(1) / 3), V(ROUNDER)), q = t - ROUNDER;
    const auto k = bits(fnma(q, V(3), exponent + ROUNDER));
    const V a = lookup(Table::REMAINDER.high, k), b = lookup(Table::RECIPROCAL.high, y.index);
    const V curve = evaluate(Table::template SERIES<TERMS>, y.r);
    V result;
    if constexpr (EXACT) {
        const TwoPart<V> product = two_product(a, b);
        const V low =
            fma(a, lookup(Table::RECIPROCAL.low, y.index), fma(b, lookup(Table::REMAINDER.low, k), product.lo));
        result = product.hi + fma(product.hi * y.r, curve, low);
    } else {
        const V product = a * b;
        result = fma(product * y.r, curve, product);
    }
    return from_bits(bits(result) + (bits(t) << Reciprocals<T>::FRACTION));  // times 2^q
}

// Zeros, which are common, stay in vectors.
template <int P, int TERMS, bool EXACT>
constexpr auto power = [](auto x, auto& special) {
    using V = decltype(x);
    using L = std::numeric_limits<typename V::element>;
    const V size = abs(x);
    special = ~((size >= L::min()) & (size < L::infinity()));
    V y = third<P, TERMS, EXACT>(x);
    if constexpr (P > 0) {
        special = special & ~(x == 0);
        y = select(x == 0, 0, y);
    }
    return P % 2 ? copysign(y, x) : y;
};

constexpr auto cube_root = [](auto x, auto& r) {
    r = decltype(x)(std::cbrt((long double)x));
    return Status::ok;
};
constexpr auto inverse_cube_root = [](auto x, auto& r) {
    r = decltype(x)(1 / std::cbrt((long double)x));
    return x == 0 ? Status::singularity : Status::ok;
};
constexpr auto squared_cube_root = [](auto x, auto& r) {
    const long double root = std::cbrt((long double)x);
    r = decltype(x)(root * root);
    return Status::ok;
};

}  // namespace

JUV_KERNELS(sCbrt, 1.505f, 1.868f, 1.285f, kernel<power<1, 3, false>, cube_root, "vsCbrt">,
            kernel<power<1, 3, true>, cube_root, "vsCbrt">, kernel<power<1, 1, false>, cube_root, "vsCbrt">)
JUV_KERNELS(dCbrt, 3.283f, 3.856f, 2.259f, kernel<power<1, 8, false>, cube_root, "vdCbrt">,
            kernel<power<1, 8, true>, cube_root, "vdCbrt">, kernel<power<1, 4, false>, cube_root, "vdCbrt">)
JUV_KERNELS(sInvCbrt, 1.572f, 1.928f, 1.332f, kernel<power<-1, 3, false>, inverse_cube_root, "vsInvCbrt">,
            kernel<power<-1, 3, true>, inverse_cube_root, "vsInvCbrt">,
            kernel<power<-1, 1, false>, inverse_cube_root, "vsInvCbrt">)
JUV_KERNELS(dInvCbrt, 3.591f, 4.115f, 2.493f, kernel<power<-1, 8, false>, inverse_cube_root, "vdInvCbrt">,
            kernel<power<-1, 9, true>, inverse_cube_root, "vdInvCbrt">,
            kernel<power<-1, 4, false>, inverse_cube_root, "vdInvCbrt">)
JUV_KERNELS(sPow2o3, 1.447f, 1.885f, 1.282f, kernel<power<2, 3, false>, squared_cube_root, "vsPow2o3">,
            kernel<power<2, 3, true>, squared_cube_root, "vsPow2o3">,
            kernel<power<2, 1, false>, squared_cube_root, "vsPow2o3">)
JUV_KERNELS(dPow2o3, 3.092f, 3.456f, 2.187f, kernel<power<2, 8, false>, squared_cube_root, "vdPow2o3">,
            kernel<power<2, 8, true>, squared_cube_root, "vdPow2o3">,
            kernel<power<2, 4, false>, squared_cube_root, "vdPow2o3">)

}  // namespace juv
