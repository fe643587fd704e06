// The standard library's functions may change errno, which is the caller's.
#pragma once
#include <cerrno>

namespace juv {

// Restores errno when it goes out of scope.
class KeepErrno {
    const int callers = errno;

  public:
    KeepErrno() = default;
    KeepErrno(const KeepErrno&) = delete;
    KeepErrno& operator=(const KeepErrno&) = delete;
    ~KeepErrno() { errno = callers; }

    // Has `result` computed by now: compiled without regard to errno, a function may otherwise run after its
    // restoration.
    template <class T> void settle(T& result) const { asm volatile("" : "+m"(result) : : "memory"); }
};

}  // namespace juv
