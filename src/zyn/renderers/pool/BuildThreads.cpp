#include "zyn/renderers/pool/BuildThreads.h"

#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <latch>
#include <mutex>
#include <thread>
#include <vector>

namespace ZYN {
namespace {

// All at once, as the library will have them. Plain threads have stacks at least as large.
void tryThreads(int count) {
    std::latch end(1);
    std::vector<std::thread> threads;
    const auto endThreads = [&] {
        end.count_down();
        for (std::thread& thread : threads)
            thread.join();
    };
    try {
        threads.reserve(count);
        for (int i = 0; i < count; ++i)
            threads.emplace_back([&] { end.wait(); });
    } catch (...) {
        endThreads();
        throw;
    }
    endThreads();
}

} // namespace

void StartBuildThreads() {
    static std::atomic<bool> areStarted = false;
    const int count = tbb::this_task_arena::max_concurrency();
    if (areStarted || count < 2) return;
    tryThreads(count - 1);

    // Each waits for the others, so that none does the work of two; but not for ever, since the
    // host may use the same threads.
    constexpr auto kLongest = std::chrono::milliseconds(200);
    std::mutex mutex;
    std::condition_variable allArrived;
    int arrived = 0;
    tbb::parallel_for(
        0, count,
        [&](int) {
            std::unique_lock lock(mutex);
            if (++arrived == count) allArrived.notify_all();
            allArrived.wait_for(lock, kLongest, [&] { return arrived == count; });
        },
        tbb::simple_partitioner());
    areStarted = true;
}

} // namespace ZYN
