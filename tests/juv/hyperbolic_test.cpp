// Hyperbolic functions and their inverses: accuracy over the whole range, special values and what they report.
#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;

TEST(Hyperbolic, Accuracy) {
    CHECK_DOUBLE(Sinh, mpfr_sinh, {{-710.4, 710.4}}, {{-2, 2}}, {{SUBNORMAL, 0.1}}, {{700, 710.4}});
    CHECK_SINGLE(Sinh, mpfr_sinh, {{-89.4, 89.4}}, {{-2, 2}}, {{SUBNORMALF, 0.1}}, {{84, 89.4}});
    CHECK_DOUBLE(Cosh, mpfr_cosh, {{-710.4, 710.4}}, {{-2, 2}}, {{-710.4, -700}});
    CHECK_SINGLE(Cosh, mpfr_cosh, {{-89.4, 89.4}}, {{-2, 2}}, {{-89.4, -84}});
    CHECK_DOUBLE(Tanh, mpfr_tanh, {{-25, 25}}, {{-1, 1}}, {{0.005, 0.1}});
    CHECK_SINGLE(Tanh, mpfr_tanh, {{-12, 12}}, {{-1, 1}}, {{0.005, 0.1}});
}

TEST(Hyperbolic, AccuracyOfInverses) {
    CHECK_DOUBLE(Asinh, mpfr_asinh, {{SUBNORMAL, MAX}}, {{-3, 3}}, {{0.001, 0.1}});
    CHECK_SINGLE(Asinh, mpfr_asinh, {{SUBNORMALF, MAXF}}, {{-3, 3}}, {{0.001, 0.1}});
    CHECK_DOUBLE(Acosh, mpfr_acosh, {{1, MAX}}, {{1, 3}}, {{1, 1.01}});
    CHECK_SINGLE(Acosh, mpfr_acosh, {{1, MAXF}}, {{1, 3}}, {{1, 1.01}});
    CHECK_DOUBLE(Atanh, mpfr_atanh, {{-0.9999999999999999, 0.9999999999999999}}, {{0.001, 0.2}}, {{0.99, 0.999999}},
                 {{1 - 0x1p-43, 1 - 0x1p-53}});
    CHECK_SINGLE(Atanh, mpfr_atanh, {{-0.9999999, 0.9999999}}, {{0.001, 0.2}}, {{0.99, 0.999999}},
                 {{1 - 0x1p-16, 1 - 0x1p-24}});
}

TEST(Hyperbolic, SpecialValues) {
    const double last = 710.4758600739439, largest = 1.7976931348621744e308;
    check_special("vdSinh", std::vector{_juvdSinh, _juvdSinh_50, _juvdSinh_26},
                  Rows{{{-0.0}, -0.0, 0},
                       {{-SUBNORMAL}, -SUBNORMAL, 0},
                       {{last}, largest, 0},
                       {{std::nextafter(last, INF)}, INF, 3},
                       {{-1000}, -INF, 3},
                       {{-1e308}, -INF, 3},
                       {{-INF}, -INF, 0},
                       {{NAN}, NAN, 0}});
    check_special("vdCosh", std::vector{_juvdCosh, _juvdCosh_50, _juvdCosh_26},
                  Rows{{{-0.0}, 1, 0},
                       {{SUBNORMAL}, 1, 0},
                       {{-last}, largest, 0},
                       {{1000}, INF, 3},
                       {{-1e308}, INF, 3},
                       {{-INF}, INF, 0},
                       {{NAN}, NAN, 0}});
    check_special("vdTanh", std::vector{_juvdTanh, _juvdTanh_50, _juvdTanh_26},
                  Rows{{{-0.0}, -0.0, 0},
                       {{-SUBNORMAL}, -SUBNORMAL, 0},
                       {{24}, 1, 0},
                       {{-MAX}, -1, 0},
                       {{-INF}, -1, 0},
                       {{NAN}, NAN, 0}});
    check_special("vsSinh", std::vector{_juvsSinh, _juvsSinh_21, _juvsSinh_11},
                  RowsF{{{-0.0f}, -0.0f, 0},
                        {{0x1.65a9f8p6f}, 0x1.ffffd8p127f, 0},
                        {{-0x1.65a9fap6f}, -INFF, 3},
                        {{-INFF}, -INFF, 0},
                        {{NAN}, NAN, 0}});
    check_special("vsCosh", std::vector{_juvsCosh, _juvsCosh_21, _juvsCosh_11},
                  RowsF{{{0}, 1, 0}, {{-0x1.65a9fap6f}, INFF, 3}, {{-INFF}, INFF, 0}, {{NAN}, NAN, 0}});
    check_special(
        "vsTanh", std::vector{_juvsTanh, _juvsTanh_21, _juvsTanh_11},
        RowsF{{{-0.0f}, -0.0f, 0}, {{SUBNORMALF}, SUBNORMALF, 0}, {{10}, 1, 0}, {{-INFF}, -1, 0}, {{NAN}, NAN, 0}});
}

TEST(Hyperbolic, SpecialValuesOfInverses) {
    check_special("vdAsinh", std::vector{_juvdAsinh, _juvdAsinh_50, _juvdAsinh_26},
                  Rows{{{-0.0}, -0.0, 0},
                       {{-SUBNORMAL}, -SUBNORMAL, 0},
                       {{-MAX}, -710.475860073944, 0},
                       {{-INF}, -INF, 0},
                       {{NAN}, NAN, 0}});
    check_special("vdAcosh", std::vector{_juvdAcosh, _juvdAcosh_50, _juvdAcosh_26},
                  Rows{{{1}, 0, 0},
                       {{MAX}, 710.475860073944, 0},
                       {{0x1.fffffffffffffp-1}, NAN, 1},
                       {{-0.0}, NAN, 1},
                       {{-INF}, NAN, 1},
                       {{INF}, INF, 0},
                       {{NAN}, NAN, 0}});
    check_special("vdAtanh", std::vector{_juvdAtanh, _juvdAtanh_50, _juvdAtanh_26},
                  Rows{{{-0.0}, -0.0, 0},
                       {{-SUBNORMAL}, -SUBNORMAL, 0},
                       {{1 - 0x1p-53}, 18.714973875118524, 0},
                       {{1}, INF, 2},
                       {{-1}, -INF, 2},
                       {{1 + 0x1p-52}, NAN, 1},
                       {{-INF}, NAN, 1},
                       {{NAN}, NAN, 0}},
                  0.5);
    check_special("vsAsinh", std::vector{_juvsAsinh, _juvsAsinh_21, _juvsAsinh_11},
                  RowsF{{{-0.0f}, -0.0f, 0}, {{MAXF}, 89.4159851f, 0}, {{-INFF}, -INFF, 0}, {{NAN}, NAN, 0}});
    check_special("vsAcosh", std::vector{_juvsAcosh, _juvsAcosh_21, _juvsAcosh_11},
                  RowsF{{{1}, 0, 0}, {{MAXF}, 89.4159851f, 0}, {{0}, NAN, 1}, {{INFF}, INFF, 0}, {{NAN}, NAN, 0}});
    check_special("vsAtanh", std::vector{_juvsAtanh, _juvsAtanh_21, _juvsAtanh_11},
                  RowsF{{{-0.0f}, -0.0f, 0}, {{-1}, -INFF, 2}, {{1.5f}, NAN, 1}, {{NAN}, NAN, 0}}, 0.5f);
}

TEST(Hyperbolic, FlushedSubnormals) {
    _juvSetMode(JUV_FLUSH_DENORMALS_ON);
    check_special("odd functions",
                  std::vector{_juvdSinh, _juvdSinh_26, _juvdTanh, _juvdTanh_26, _juvdAsinh, _juvdAsinh_26, _juvdAtanh,
                              _juvdAtanh_26},
                  Rows{{{-SUBNORMAL}, -0.0, 0}}, 0.5);
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

}  // namespace
