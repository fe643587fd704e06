// The floating-point exceptions of a call. A formula for rare elements is computed for the lanes beside them too, where
// it may raise any flag, or stop a program that traps them, without a reason. So from the first such formula to the end
// of the call nothing is trapped, and flags are dropped; then each kind of failure that a formula has found gets its
// own.
#pragma once
#include "frame/errors.hpp"
#include "frame/state.hpp"

namespace juv {

// Lives as long as the call.
class HeldExceptions {
    static void release();

  public:
    HeldExceptions() = default;
    HeldExceptions(const HeldExceptions&) = delete;
    HeldExceptions& operator=(const HeldExceptions&) = delete;
    ~HeldExceptions() {
        if (thread_state.exceptions.are_held) [[unlikely]]
            release();
    }
    static void hold();  // from now on
    static void add(Status failure, bool happened = true) {
        thread_state.exceptions.failures |= unsigned(happened) << int(failure);
    }
};

}  // namespace juv
