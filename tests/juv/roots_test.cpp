// Roots: accuracy over the whole range, special values and what they report.
#include "juv/accuracy.hpp"
#include "juv/special.hpp"

namespace {

using namespace special;

// r = x^(p/q)
auto power(int p, int q) {
    return [=](mpfr_ptr r, mpfr_srcptr x, mpfr_rnd_t round) {
        mpfr_rootn_ui(r, x, q, round);
        return mpfr_pow_si(r, r, p, round);
    };
}

TEST(Roots, Square) {
    CHECK_DOUBLE(Sqrt, mpfr_sqrt, {{SUBNORMAL, MAX}});
    CHECK_SINGLE(Sqrt, mpfr_sqrt, {{SUBNORMALF, MAXF}});
    CHECK_DOUBLE(InvSqrt, power(-1, 2), {{SUBNORMAL, MAX}}, {{1, 4}});
    CHECK_SINGLE(InvSqrt, power(-1, 2), {{SUBNORMALF, MAXF}}, {{1, 4}});
    CHECK_DOUBLE(Pow3o2, power(3, 2), {{SUBNORMAL, MAX}}, {{1, 4}});
    CHECK_SINGLE(Pow3o2, power(3, 2), {{SUBNORMALF, MAXF}}, {{1, 4}});
    CHECK_DOUBLE(Hypot, mpfr_hypot, {{-MAX, MAX}, {-MAX, MAX}}, {{1, 4}, {-1, 9}},
                 {{-1e-300, 1e-300}, {-1e-300, 1e-300}});
    CHECK_SINGLE(Hypot, mpfr_hypot, {{-MAXF, MAXF}, {-MAXF, MAXF}}, {{1, 4}, {-1, 9}},
                 {{-1e-30, 1e-30}, {-1e-30, 1e-30}});
}

TEST(Roots, Cube) {
    CHECK_DOUBLE(Cbrt, mpfr_cbrt, {{-MAX, MAX}}, {{1, 8}});
    CHECK_SINGLE(Cbrt, mpfr_cbrt, {{-MAXF, MAXF}}, {{1, 8}});
    CHECK_DOUBLE(InvCbrt, power(-1, 3), {{-MAX, MAX}}, {{1, 8}});
    CHECK_SINGLE(InvCbrt, power(-1, 3), {{-MAXF, MAXF}}, {{1, 8}});
    CHECK_DOUBLE(Pow2o3, power(2, 3), {{-MAX, MAX}}, {{1, 8}});
    CHECK_SINGLE(Pow2o3, power(2, 3), {{-MAXF, MAXF}}, {{1, 8}});
}

TEST(Roots, SpecialValues) {
    check_special("vdSqrt", std::vector{_juvdSqrt, _juvdSqrt_26},
                  Rows{{{-0.0}, -0.0, 0}, {{-1}, NAN, 1}, {{-INF}, NAN, 1}, {{INF}, INF, 0}, {{NAN}, NAN, 0}});
    check_special("vdInvSqrt", std::vector{_juvdInvSqrt, _juvdInvSqrt_26},
                  Rows{{{0}, INF, 2}, {{-0.0}, -INF, 2}, {{-1}, NAN, 1}, {{INF}, 0, 0}, {{SUBNORMAL}, 0x1p537, 0}});
    check_special("vsInvSqrt", std::vector{_juvsInvSqrt, _juvsInvSqrt_11},
                  RowsF{{{0}, INFF, 2}, {{-1}, NAN, 1}, {{INFF}, 0, 0}, {{0x1p-148f}, 0x1p74f, 0}});
    // Finite up to the end of the range, not only to a power of 2 below it.
    check_special("vdPow3o2", std::vector{_juvdPow3o2, _juvdPow3o2_50, _juvdPow3o2_26},
                  Rows{{{0}, 0, 0},
                       {{-0.0}, 0, 0},
                       {{-1}, NAN, 1},
                       {{INF}, INF, 0},
                       {{0x1p682}, 0x1p1023, 0},
                       {{0x1p683}, INF, 0}});
    check_special("vsPow3o2", std::vector{_juvsPow3o2, _juvsPow3o2_11}, RowsF{{{0x1.2p85f}, 0x1.bp127f, 0}});
    const Rows hypotenuses = {
        {{3, -4}, 5, 0},    {{0, -0.0}, 0, 0},  {{INF, NAN}, INF, 0}, {{NAN, -INF}, INF, 0},
        {{NAN, 1}, NAN, 0}, {{1, NAN}, NAN, 0}, {{MAX, MAX}, INF, 0}, {{SUBNORMAL, 0}, SUBNORMAL, 0}};
    check_special("vdHypot", std::vector{_juvdHypot, _juvdHypot_50}, hypotenuses);
    check_special("vsHypot", std::vector{_juvsHypot, _juvsHypot_21, _juvsHypot_11},
                  RowsF{{{3e20f, 4e20f}, 5e20f, 0}, {{0, 0}, 0, 0}, {{INFF, NAN}, INFF, 0}});
    check_special(
        "vdCbrt", std::vector{_juvdCbrt, _juvdCbrt_50, _juvdCbrt_26},
        Rows{{{-8}, -2, 0}, {{-0.0}, -0.0, 0}, {{-INF}, -INF, 0}, {{NAN}, NAN, 0}, {{-0x1p-1074}, -0x1p-358, 0}});
    check_special("vdPow2o3", std::vector{_juvdPow2o3, _juvdPow2o3_50, _juvdPow2o3_26},
                  Rows{{{-8}, 4, 0}, {{-0.0}, 0, 0}, {{-INF}, INF, 0}, {{NAN}, NAN, 0}, {{0x1p-1074}, 0x1p-716, 0}});
    check_special(
        "vdInvCbrt", std::vector{_juvdInvCbrt, _juvdInvCbrt_50, _juvdInvCbrt_26},
        Rows{{{-8}, -0.5, 0}, {{0}, INF, 2}, {{-0.0}, -INF, 2}, {{-INF}, -0.0, 0}, {{0x1p-1074}, 0x1p358, 0}});
}

TEST(Roots, FlushedSubnormals) {
    _juvSetMode(JUV_FLUSH_DENORMALS_ON);
    check_special("vdSqrt", std::vector{_juvdSqrt}, Rows{{{SUBNORMAL}, SUBNORMAL, 0}, {{-SUBNORMAL}, -SUBNORMAL, 0}});
    check_special("vdInvSqrt", std::vector{_juvdInvSqrt}, Rows{{{SUBNORMAL}, INF, 2}, {{-SUBNORMAL}, -INF, 2}});
    check_special("vdInvCbrt", std::vector{_juvdInvCbrt}, Rows{{{SUBNORMAL}, INF, 2}, {{-SUBNORMAL}, -INF, 2}});
    check_special("vdCbrt", std::vector{_juvdCbrt}, Rows{{{SUBNORMAL}, 0, 0}, {{-SUBNORMAL}, -0.0, 0}});
    check_special("vdHypot", std::vector{_juvdHypot}, Rows{{{SUBNORMAL, SUBNORMAL}, 0, 0}, {{1, SUBNORMAL}, 1, 0}});
    check_special("vdPow3o2", std::vector{_juvdPow3o2}, Rows{{{0x1p-700}, 0, 0}, {{-SUBNORMAL}, 0, 0}});
    // Here the square of the result is the least normal number.
    check_special("vdInvSqrt", std::vector{_juvdInvSqrt, _juvdInvSqrt_50}, Rows{{{0x1p1022}, 0x1p-511, 0}});
    check_special("vsInvSqrt", std::vector{_juvsInvSqrt, _juvsInvSqrt_21}, RowsF{{{0x1p126f}, 0x1p-63f, 0}});
    _juvSetMode(JUV_FLUSH_DENORMALS_OFF);
}

}  // namespace
