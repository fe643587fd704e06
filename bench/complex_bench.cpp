// Functions of complex numbers, each beside the standard library's in a loop.
#include <cmath>
#include <complex>
#include <cstdint>

#include "juv_compare.hpp"

// A function's entries and the loop, with all arguments' parts between LOW and HIGH.
template <class A, class R>
void compare(const std::string& name, const std::vector<bench::Unary<A, R>*>& f, bench::Range range) {
    const char* const ENTRIES[] = {"/HA", "/LA", "/EP", "/loop"};
    for (std::size_t i = 0; i < f.size(); ++i) bench::add<A, R>(name + ENTRIES[i], f[i], range);
}

#define COMPARE_COMPLEX(NAME, A, R, LOW, HIGH, ...)                                                             \
    static const bench::Register NAME##_complex([] {                                                            \
        using F = decltype(__VA_ARGS__);                                                                        \
        compare<A(double), R(double)>(                                                                          \
            "z" #NAME, {_juvz##NAME, _juvz##NAME##_50, _juvz##NAME##_26, bench::loop<A(double), F, R(double)>}, \
            {LOW, HIGH});                                                                                       \
        compare<A(float), R(float)>(                                                                            \
            "c" #NAME, {_juvc##NAME, _juvc##NAME##_21, _juvc##NAME##_11, bench::loop<A(float), F, R(float)>},   \
            {LOW, HIGH});                                                                                       \
    });
#define REAL(T) T
#define COMPLEX(T) std::complex<T>
#define COMPARE_UNARY(NAME, F) COMPARE_COMPLEX(NAME, COMPLEX, COMPLEX, -5, 5, [](auto z) { return std::F(z); })

COMPARE_COMPLEX(Abs, COMPLEX, REAL, -5, 5, [](auto z) { return std::abs(z); })
COMPARE_COMPLEX(Arg, COMPLEX, REAL, -5, 5, [](auto z) { return std::arg(z); })
COMPARE_COMPLEX(CIS, REAL, COMPLEX, -5, 5, [](auto x) { return std::polar(decltype(x)(1), x); })
COMPARE_UNARY(Exp, exp)
COMPARE_UNARY(Sinh, sinh)
COMPARE_UNARY(Cosh, cosh)
COMPARE_UNARY(Tanh, tanh)
COMPARE_UNARY(Sin, sin)
COMPARE_UNARY(Cos, cos)
COMPARE_UNARY(Tan, tan)
COMPARE_UNARY(Ln, log)
COMPARE_UNARY(Log10, log10)
COMPARE_UNARY(Sqrt, sqrt)
COMPARE_UNARY(Asin, asin)
COMPARE_UNARY(Acos, acos)
COMPARE_UNARY(Atan, atan)
COMPARE_UNARY(Asinh, asinh)
COMPARE_UNARY(Acosh, acosh)
COMPARE_UNARY(Atanh, atanh)

// Powers with an exponent for each element, and with one for all.
template <class T> std::vector<std::complex<T>> exponents() { return bench::arguments<std::complex<T>>({-3, 3}, 2); }
template <auto pow> void power_z(std::int32_t n, const JuvComplexDouble* a, JuvComplexDouble* r) {
    static const auto b = exponents<double>();
    pow(n, a, b.data(), r);
}
template <auto pow> void power_c(std::int32_t n, const JuvComplexFloat* a, JuvComplexFloat* r) {
    static const auto b = exponents<float>();
    pow(n, a, b.data(), r);
}
template <class T> [[gnu::noinline]] void loop_of_powers(std::int32_t n, const T* a, const T* b, T* r) {
    for (int i = 0; i < n; ++i) r[i] = std::pow(a[i], b[i]);
}
static const bench::Register powers([] {
    compare<JuvComplexDouble, JuvComplexDouble>(
        "zPow",
        {power_z<_juvzPow>, power_z<_juvzPow_50>, power_z<_juvzPow_26>, power_z<loop_of_powers<JuvComplexDouble>>},
        {-5, 5});
    compare<JuvComplexFloat, JuvComplexFloat>(
        "cPow",
        {power_c<_juvcPow>, power_c<_juvcPow_21>, power_c<_juvcPow_11>, power_c<loop_of_powers<JuvComplexFloat>>},
        {-5, 5});
    compare<JuvComplexDouble, JuvComplexDouble>("zPowx", {power_z<_juvzPowx>}, {-5, 5});
});
