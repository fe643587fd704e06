/* The threads that the caller lends to a call.

   The library creates no threads for statistics and data fitting. Their entries take a ThreadServices table and run
   their parallel work through it. A null table means: on the calling thread. With OpenMP a table takes two functions:

       static int64_t max_threads(void) { return omp_get_max_threads(); }
       static void parallel_for(int64_t count, int64_t threads, void* context, ThreadBodyFn* body) {
           if (threads == 0) threads = max_threads();
       #pragma omp parallel for schedule(dynamic) num_threads(threads)
           for (int64_t i = 0; i < count; ++i) body(i, omp_get_thread_num(), threads, context);
       }
       static const ThreadServices services = {.parallel_for = parallel_for, .max_threads = max_threads}; */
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
    /* Never called; these three may be null. */
    void (*parallel_for_alt)(int64_t count, int64_t threads, void* context, ThreadBodyFn* body);
    void (*run_on_threads)(int64_t threads, void* context, ThreadBodyFn* body);
    void (*reserved)(void);
    /* How many threads one call may use, at least 1. */
    int64_t (*max_threads)(void);
} ThreadServices;

#ifdef __cplusplus
}
#endif
#endif
