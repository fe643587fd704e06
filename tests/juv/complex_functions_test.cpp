// Functions of complex numbers: accuracy of each part, special values and what they report.
#include "juv/complex_accuracy.hpp"

namespace {

using accuracy::check_complex;
constexpr double MAX = std::numeric_limits<double>::max();
constexpr float MAXF = std::numeric_limits<float>::max();

#define Z_ENTRIES(F) \
    { _juvz##F, _juvz##F##_50, _juvz##F##_26 }
#define C_ENTRIES(F) \
    { _juvc##F, _juvc##F##_21, _juvc##F##_11 }
#define CHECK_BOTH(F, REFERENCE, ...)                                                                      \
    check_complex<double, accuracy::ComplexUnary<double>>("z" #F, Z_ENTRIES(F), REFERENCE, {__VA_ARGS__}); \
    check_complex<float, accuracy::ComplexUnary<float>>("c" #F, C_ENTRIES(F), REFERENCE, {__VA_ARGS__})

TEST(ComplexFunctions, AccuracyOfExponentialAndHyperbolicFunctions) {
    CHECK_BOTH(Exp, mpc_exp, {{-80, 80}, {-10, 10}}, {{-1e-3, 1e-3}, {-1e30, 1e30}}, {{-80, 80}, {-1e-30, 1e-30}});
    CHECK_BOTH(Sinh, mpc_sinh, {{-80, 80}, {-10, 10}}, {{-1e-3, 1e-3}, {-1e30, 1e30}}, {{-2, 2}, {-1e-30, 1e-30}});
    CHECK_BOTH(Cosh, mpc_cosh, {{-80, 80}, {-10, 10}}, {{-1e-3, 1e-3}, {-1e30, 1e30}}, {{-2, 2}, {-1e-30, 1e-30}});
    CHECK_BOTH(Tanh, mpc_tanh, {{-40, 40}, {-10, 10}}, {{-1e-3, 1e-3}, {-1e30, 1e30}}, {{-2, 2}, {-1e-30, 1e-30}});
}
TEST(ComplexFunctions, AccuracyOfTrigonometricFunctions) {
    CHECK_BOTH(Sin, mpc_sin, {{-10, 10}, {-80, 80}});
    CHECK_BOTH(Cos, mpc_cos, {{-10, 10}, {-80, 80}});
    CHECK_BOTH(Tan, mpc_tan, {{-10, 10}, {-40, 40}});
}
TEST(ComplexFunctions, AccuracyOfLogarithmsAndRoots) {
    CHECK_BOTH(Ln, mpc_log, {{-1e30, 1e30}, {-1e30, 1e30}}, {{-1, 1}, {-1, 1}}, {{0.99, 1.01}, {-1e-3, 1e-3}});
    CHECK_BOTH(Log10, mpc_log10, {{-1e30, 1e30}, {-1e30, 1e30}}, {{-1, 1}, {-1, 1}}, {{0.99, 1.01}, {-1e-3, 1e-3}});
    CHECK_BOTH(Sqrt, mpc_sqrt, {{-1e30, 1e30}, {-1e30, 1e30}}, {{-1, 1}, {-1, 1}});
}
// Also close to the points +-1 and +-i and along the axes.
#define INVERSE_AREAS                                                                                            \
    {{-5, 5}, {-5, 5}}, {{0.99, 1.01}, {-1e-3, 1e-3}}, {{-1e-3, 1e-3}, {0.99, 1.01}}, {{1, 1}, {-1e-3, 1e-3}}, { \
        {1, 1e30}, { 0, 1e-3 }                                                                                   \
    }
TEST(ComplexFunctions, AccuracyOfInverseFunctions) {
    CHECK_BOTH(Asin, mpc_asin, INVERSE_AREAS);
    CHECK_BOTH(Acos, mpc_acos, INVERSE_AREAS);
    CHECK_BOTH(Atan, mpc_atan, INVERSE_AREAS);
    CHECK_BOTH(Asinh, mpc_asinh, INVERSE_AREAS);
    CHECK_BOTH(Acosh, mpc_acosh, INVERSE_AREAS);
    CHECK_BOTH(Atanh, mpc_atanh, INVERSE_AREAS);
}

// Relative to the modulus.
TEST(ComplexFunctions, AccuracyOfPowers) {
    using accuracy::Area;
    check_complex<double, accuracy::ComplexBinary<double>>(
        "zPow", Z_ENTRIES(Pow), mpc_pow,
        {{{-3, 3}, {-3, 3}, {-5, 5}, {-5, 5}}, {{-1e30, 1e30}, {-1e30, 1e30}, {-3, 3}, {-3, 3}}}, accuracy::MODULUS,
        {3, 3, 3});
    check_complex<float, accuracy::ComplexBinary<float>>(
        "cPow", C_ENTRIES(Pow), mpc_pow,
        {{{-3, 3}, {-3, 3}, {-5, 5}, {-5, 5}}, {{-1e10, 1e10}, {-1e10, 1e10}, {-1, 1}, {-1, 1}}}, accuracy::MODULUS);
}

}  // namespace
