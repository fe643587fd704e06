// The threading entry points: a parallel loop over the machine's cores.
#include <algorithm>
#include <atomic>
#include <cstring>
#include <system_error>
#include <thread>
#include <vector>

#include "core/core.h"

namespace {
std::int32_t thread_limit() { return std::int32_t(std::max(1u, std::thread::hardware_concurrency())); }

void parallel_for(std::int32_t count, std::int32_t threads, void* context, ThreadForBody* body) {
    const std::int64_t workers = std::clamp(threads > 0 ? threads : thread_limit(), 1, std::max(count, 1));
    std::atomic<std::int64_t> next = 0;
    auto work = [&](std::int64_t worker) {
        for (std::int64_t i; (i = next++) < count;) body(i, worker, workers, context);
    };
    std::vector<std::jthread> helpers;
    try {
        for (std::int64_t worker = 1; worker < workers; ++worker) helpers.emplace_back(work, worker);
    } catch (const std::system_error&) {
        // The machine gives no more threads: those that run, and this one, share the work.
    }
    work(0);
}
}  // namespace

void* wex_serv_load_thread_fun(const char* name) {
    if (!std::strcmp(name, "wex_zeb_serv_threader_get_num_threads_limit")) return reinterpret_cast<void*>(thread_limit);
    if (!std::strcmp(name, "wex_zeb_serv_threader_for")) return reinterpret_cast<void*>(parallel_for);
    return nullptr;
}
