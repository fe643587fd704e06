// Measures complex functions against the MPC library:
//
//   check_complex<double>("zExp", std::vector{_juvzExp, _juvzExp_50}, mpc_exp, {{{-700, 700}, {-9, 9}}});
//
// Each part of a result must keep the promise for its own size, or both that for the modulus.
#pragma once
#include <mpc.h>

#include <complex>
#include <cstdint>
#include <cstdio>

#include "juv/accuracy.hpp"

namespace accuracy {

// check_complex compares the type of an entry with this one to tell whether it takes one array of
// arguments or two.
template <class T> using ComplexUnary = void(std::int32_t, const std::complex<T>*, std::complex<T>*);
template <class T>
using ComplexBinary = void(std::int32_t, const std::complex<T>*, const std::complex<T>*, std::complex<T>*);

enum Measure { EACH_PART, MODULUS };
// A function of one argument leaves re2 and im2 at {0, 0}; its second arguments are then drawn as
// zeros and not passed on.
struct Area {  // of the first argument, and of the second
    Range re, im, re2 = {0, 0}, im2 = {0, 0};
};

// The larger error of the two parts in units in the last place.
template <class T> double error_in_ulp(std::complex<T> result, mpc_srcptr exact, Measure measure) {
    const double re = error_in_ulp(result.real(), mpc_realref(exact)),
                 im = error_in_ulp(result.imag(), mpc_imagref(exact));
    if (measure == EACH_PART) return std::max(re, im);
    // Only regular numbers have an exponent. Zeros, infinities and NaNs get the least one of T,
    // and so do parts in the subnormal range, as in the units that error_in_ulp counts in.
    auto exponent = [](mpfr_srcptr part) {
        return double(mpfr_regular_p(part) ? std::max<long>(mpfr_get_exp(part), std::numeric_limits<T>::min_exponent)
                                           : std::numeric_limits<T>::min_exponent);
    };
    // Both errors are restated in units of the larger part before they are joined. If the real
    // part has exponent 1 and the imaginary part -9, an error of 512 units in the latter counts as
    // 512 * 2^-10 = 0.5.
    const double e_re = exponent(mpc_realref(exact)), e_im = exponent(mpc_imagref(exact)), e = std::max(e_re, e_im);
    return std::hypot(re * std::exp2(e_re - e), im * std::exp2(e_im - e));
}

// N arguments from each area: the library takes its time, most of all beside branch points.
template <class T, int N = 2000, class F, class Reference>
void check_complex(const std::string& name, std::vector<F*> entries, Reference reference, std::vector<Area> areas,
                   Measure measure = EACH_PART, std::vector<double> promises = {PROMISES<T>, PROMISES<T> + 3}) {
    // A caller that passes its own promises must give one for each entry, in the order of the
    // entries.
    constexpr bool ONE_ARGUMENT = std::is_same_v<F, ComplexUnary<T>>;
    mpc_t a, b, exact;
    // That is 126 bits for double and 68 for float, so the rounding of the reference itself hardly
    // shows in the measured error.
    for (mpc_ptr x : {a, b, exact}) mpc_init2(x, 2 * std::numeric_limits<T>::digits + 20);
    auto set = [](mpc_t x, std::complex<T> value) { mpc_set_d_d(x, value.real(), value.imag(), MPC_RNDNN); };
    for (const Area& area : areas) {
        // The generator starts anew for each area, so the arguments of one don't depend on the
        // areas before it.
        std::mt19937_64 random(1);
        std::vector<std::complex<T>> x(N), y(N), r(N);
        for (auto& z : x) z = {draw<T>(random, area.re), draw<T>(random, area.im)};
        for (auto& z : y) z = {draw<T>(random, area.re2), draw<T>(random, area.im2)};
        // There is room for three entries at most.
        std::vector<std::complex<T>> results[3];
        for (std::size_t k = 0; k < entries.size(); ++k) {
            results[k].resize(N);
            if constexpr (ONE_ARGUMENT)
                entries[k](N, x.data(), results[k].data());
            else
                entries[k](N, x.data(), y.data(), results[k].data());
        }
        double worst[3]{};
        int where[3]{};
        for (int i = 0; i < N; ++i) {
            set(a, x[i]);
            set(b, y[i]);
            if constexpr (ONE_ARGUMENT)
                reference(exact, a, MPC_RNDNN);
            else
                reference(exact, a, b, MPC_RNDNN);
            for (std::size_t k = 0; k < entries.size(); ++k) {
                const double error = error_in_ulp(results[k][i], exact, measure);
                if (!(error <= worst[k])) worst[k] = error, where[k] = i;
            }
        }
        for (std::size_t k = 0; k < entries.size(); ++k) {
            // Arguments are printed in hexadecimal, which keeps all their bits, so a failure can
            // be repeated exactly.
            char report[300];
            std::snprintf(report, sizeof report, "%s %s x from %g to %g, y from %g to %g: %.4g ulp at %a, %a, %a, %a",
                          name.c_str(), ACCURACIES[k], area.re.low, area.re.high, area.im.low, area.im.high, worst[k],
                          double(x[where[k]].real()), double(x[where[k]].imag()), double(y[where[k]].real()),
                          double(y[where[k]].imag()));
            std::puts(report);
            EXPECT_LE(worst[k], promises[k]) << report;
        }
    }
    for (mpc_ptr x : {a, b, exact}) mpc_clear(x);
}

}  // namespace accuracy
