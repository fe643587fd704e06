// The services of the machine that the library uses: memory, locks, messages, the environment and threads. They
// live in a small library of their own, libwex_core, the only place that knows the platform.
#pragma once
#include <pthread.h>

#include <cstddef>
#include <cstdint>

#define WEX_SERVICE extern "C" [[gnu::visibility("default")]]

// Memory aligned to `alignment` bytes (a power of two), or null when there is none. Not cleared.
WEX_SERVICE void* wex_serv_allocate(std::size_t bytes, std::size_t alignment);
WEX_SERVICE void wex_serv_deallocate(void* block);

// A lock in a 32-bit word that starts as 0. Not recursive.
WEX_SERVICE void wex_serv_lock(std::uint32_t* word);
WEX_SERVICE void wex_serv_unlock(std::uint32_t* word);

// Has `before` called ahead of every fork, and `after` behind it in both processes. A child process has none of the
// other threads, and a lock that one of them held would stay locked: so the thread that forks takes it first. Inline,
// because the system drops the calls when the library that asked for them is unloaded.
inline void wex_serv_at_fork(void (*before)(), void (*after)()) { pthread_atfork(before, after, after); }

// Prints message `id`, filled with its arguments, on the standard error stream. `channel` is always 1.
WEX_SERVICE void wex_serv_print(int channel, int id, int argument_count, ...);

// Copies the value of an environment variable into `buffer`. Returns its length, or -1 when the variable is absent or
// does not fit.
WEX_SERVICE int wex_serv_getenv(const char* name, char* buffer, int size);

// The threading entry points by name, null for an unknown one:
//   "wex_zeb_serv_threader_get_num_threads_limit"  ThreadLimitFn
//   "wex_zeb_serv_threader_for"                    ThreadForFn
WEX_SERVICE void* wex_serv_load_thread_fun(const char* name);

// How many threads one operation may use.
using ThreadLimitFn = std::int32_t();
// Runs body(i, worker, workers, context) once for every i from 0 to count - 1, on up to `threads` threads (0: as many
// as the limit), and returns when all are done.
using ThreadForBody = void(std::int64_t i, std::int64_t worker, std::int64_t workers, void* context);
using ThreadForFn = void(std::int32_t count, std::int32_t threads, void* context, ThreadForBody* body);
