/* The threads that the caller lends to a call.

   The library creates no threads for statistics and data fitting. Their entries take a ThreadServices table and run
   their parallel work through it. A null table means: on the calling thread. */
#ifndef WEX_THREADS_H
#define WEX_THREADS_H
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* One piece of parallel work: item `index`, run by worker `worker` of `workers`. */
typedef void ThreadBodyFn(int64_t index, int64_t worker, int64_t workers, void* context);

typedef struct ThreadServices {
    /* Calls body(i, w, W, context) once for every i from 0 to count - 1 and returns when all calls have returned.
       W is `threads`, or the table's own choice when that is 0. Two calls at the same time have different w. */
    void (*parallel_for)(int64_t count, int64_t threads, void* context, ThreadBodyFn* body);
    /* The same contract. */
    void (*parallel_for_alt)(int64_t count, int64_t threads, void* context, ThreadBodyFn* body);
    /* Calls body(t, t, threads, context) once for every t from 0 to threads - 1 and returns when all have returned. */
    void (*run_on_threads)(int64_t threads, void* context, ThreadBodyFn* body);
    /* Never called; may be null. */
    void (*reserved)(void);
    /* How many threads one call may use, at least 1. */
    int64_t (*max_threads)(void);
} ThreadServices;

#ifdef __cplusplus
}
#endif
#endif
