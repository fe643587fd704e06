// Threads to lend to statistics and data fitting.
#pragma once
#include <wex/threads.h>

#include <atomic>
#include <cstdint>
#include <thread>
#include <vector>

// Four real threads that take items as they come.
inline const ThreadServices THREADS = [] {
    auto run = [](std::int64_t count, std::int64_t threads, void* context, ThreadBodyFn* body) {
        std::atomic<std::int64_t> next = 0;
        std::vector<std::jthread> workers;
        for (std::int64_t worker = 0; worker < threads; ++worker) {
            workers.emplace_back([&, worker] {
                for (std::int64_t i; (i = next++) < count;) body(i, worker, threads, context);
            });
        }
    };
    return ThreadServices{run, run, nullptr, nullptr, [] { return std::int64_t(4); }};
}();
