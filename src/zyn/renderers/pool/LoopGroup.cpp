#include "zyn/renderers/pool/LoopGroup.h"

#include <xmmintrin.h>

#include <algorithm>
#include <chrono>

#include "platform/QelThreads.h"
#include "zyn/renderers/IProgressCallback.h"
#include "zyn/renderers/OnAbortFunction.h"

namespace ZYN {

LoopGroup& LoopGroup::instance() {
    static LoopGroup group;
    return group;
}

LoopGroup::LoopGroup() {
    const int processors = std::max(static_cast<int>(std::thread::hardware_concurrency()), 1);
    mWoken.assign(processors, false);
    try {
        mThreads.reserve(processors);
        for (int i = 0; i < processors; ++i)
            mThreads.emplace_back(&LoopGroup::workerMain, this, i);
    } catch (...) {
        endThreads();
        throw;
    }
    mnThreadCount = processors;
}

LoopGroup::~LoopGroup() { endThreads(); }

void LoopGroup::endThreads() {
    {
        const std::lock_guard lock(mMutex);
        mbQuit = true;
    }
    mStart.notify_all();
    for (std::thread& thread : mThreads)
        thread.join();
}

void LoopGroup::setThreadCount(int threads) {
    if (threads >= 1 && threads <= getProcessorCount()) mnThreadCount = threads;
}

void LoopGroup::workerMain(int thread) {
    QelLowerThreadPriority(); // the host stays responsive

    // Directions along an axis hold tiny components, and products of those are no normal numbers.
    // Rounding them to 0 spares the processor a long detour.
    _MM_SET_FLUSH_ZERO_MODE(_MM_FLUSH_ZERO_ON);

    std::unique_lock lock(mMutex);
    for (;;) {
        mStart.wait(lock, [&] { return mbQuit || mWoken[thread]; });
        if (mbQuit) return;
        mWoken[thread] = false;
        lock.unlock();
        mpFunction->runShare(thread);
        lock.lock();
        if (--mnActiveWorkers == 0) mDone.notify_one();
    }
}

void LoopGroup::start(LoopThreadFunction* function, int threads) {
    {
        const std::lock_guard lock(mMutex);
        mpFunction = function;
        mnActiveWorkers = threads;
        std::fill_n(mWoken.begin(), threads, true);
    }
    mStart.notify_all();
}

void LoopGroup::wait() {
    std::unique_lock lock(mMutex);
    mDone.wait(lock, [this] { return mnActiveWorkers == 0; });
}

bool LoopGroup::waitFor(unsigned milliseconds) {
    std::unique_lock lock(mMutex);
    return mDone.wait_for(lock, std::chrono::milliseconds(milliseconds),
                          [this] { return mnActiveWorkers == 0; });
}

bool LoopGroup::run(LoopThreadFunction* function, int begin, int end, IProgressCallback* progress,
                    OnAbortFunction* abort, int chunk) {
    function->begin(begin, end, chunk);
    start(function, std::clamp(end - begin, 0, mnThreadCount));
    try {
        if (progress) poll(progress, abort, end);
    } catch (...) {
        // The function goes with the caller's stack, so no thread may be left in it.
        function->drain();
        if (abort) abort->onAbort();
        wait();
        throw;
    }
    wait();
    if (progress) progress->progress(end, end);
    return !function->mbFailed;
}

// Reports until the last index is handed out. The first answer doesn't count.
void LoopGroup::poll(IProgressCallback* progress, OnAbortFunction* abort, int total) {
    progress->progress(0, total);
    while (!waitFor(progress->pollIntervalMs())) {
        const int64_t started = mpFunction->getStarted();
        if (started >= total) return;
        if (progress->progress(static_cast<int>(started), total)) continue;
        mpFunction->drain();
        if (abort) abort->onAbort();
        return;
    }
}

} // namespace ZYN
