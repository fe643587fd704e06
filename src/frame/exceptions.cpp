#include "frame/exceptions.hpp"

#include <xmmintrin.h>

#include <limits>

namespace juv {
namespace {

// Raises the flag by a division that deserves it.
void raise(Status failure) {
    using L = std::numeric_limits<float>;
    constexpr float ABOVE[] = {0, 0, 1, L::max(), L::min()}, BELOW[] = {1, 0, 0, L::min(), L::max()};
    float x = ABOVE[int(failure)];
    asm volatile("" : "+x"(x));  // lest the compiler divides
    x /= BELOW[int(failure)];
    asm volatile("" : : "x"(x));
}

}  // namespace

void HeldExceptions::hold() {
    ExceptionState& state = thread_state.exceptions;
    if (state.are_held) return;
    state = {true, 0, _mm_getcsr()};
    _mm_setcsr(state.callers | _MM_MASK_MASK);
}

void HeldExceptions::release() {
    ExceptionState& state = thread_state.exceptions;
    state.are_held = false;
    _mm_setcsr(state.callers);
    for (Status failure : {Status::domain, Status::singularity, Status::overflow, Status::underflow}) {
        if (state.failures >> int(failure) & 1) raise(failure);
    }
}

}  // namespace juv
