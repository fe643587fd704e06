// The processor's floating-point settings during a kernel call: round to nearest, and subnormals flushed to zero when
// the thread's mode asks for it. The caller's settings and flags come back at the end.
#pragma once
#include <fpu_control.h>
#include <xmmintrin.h>

#include <complex>

#include "frame/state.hpp"

namespace juv {

// x as the arithmetic unit takes it: while subnormals are flushed, a subnormal is a zero of its sign. Code that handles
// the bits of numbers or computes in software needs this.
template <class T> T flushed(T x) {
    T one = 1;
    asm("" : "+x"(one));  // lest the compiler drops the product
    return x * one;
}
template <class T> std::complex<T> flushed(std::complex<T> x) { return {flushed(x.real()), flushed(x.imag())}; }

// Whether the thread's mode asks for flushing.
inline bool flushes_subnormals() { return (current_mode() & DENORMALS) == JUV_FLUSH_DENORMALS_ON; }

class FpEnvironment {
    static constexpr unsigned FLUSH = 0x8040;             // results and arguments
    static constexpr unsigned SETTINGS = FLUSH | 0x6000;  // and the direction of rounding

    const unsigned callers = _mm_getcsr();
    const bool changed;

  protected:
    explicit FpEnvironment(bool flush) : changed((callers & SETTINGS) != (flush ? FLUSH : 0)) {
        if (changed) _mm_setcsr((callers & ~SETTINGS) | (flush ? FLUSH : 0));
    }

  public:
    FpEnvironment() : FpEnvironment(flushes_subnormals()) {}
    ~FpEnvironment() {
        if (changed) _mm_setcsr(callers);
    }
    FpEnvironment(const FpEnvironment&) = delete;
    FpEnvironment& operator=(const FpEnvironment&) = delete;
};

// Whatever the mode says, subnormals stay.
struct KeepSubnormals : FpEnvironment {
    KeepSubnormals() : FpEnvironment(false) {}
};

// The same for long double, which the processor computes in a unit with settings of its own: all digits, to nearest.
class LongDoubleEnvironment {
    static constexpr fpu_control_t SETTINGS = 0xF00;  // precision and direction of rounding

    fpu_control_t callers, wanted;

  public:
    LongDoubleEnvironment() {
        _FPU_GETCW(callers);
        wanted = fpu_control_t((callers & ~SETTINGS) | _FPU_EXTENDED);
        if (wanted != callers) _FPU_SETCW(wanted);
    }
    ~LongDoubleEnvironment() {
        if (wanted != callers) _FPU_SETCW(callers);
    }
    LongDoubleEnvironment(const LongDoubleEnvironment&) = delete;
    LongDoubleEnvironment& operator=(const LongDoubleEnvironment&) = delete;
};

}  // namespace juv
