/*
 * Runs parallel loops on threads that sleep in between. start() resets the loop function and wakes
 * the workers, which draw indices through runShare() until none is left; the last to finish wakes
 * the caller. Meanwhile the caller reports progress in waitWithProgress(), and stops a loop by
 * draining its indices. A loop's settings must be made before start(), and its wait must end
 * before they change.
 */
#include "zyn/renderers/pool/LoopGroup.h"

#include <xmmintrin.h>

#include <algorithm>
#include <chrono>

#include "platform/QelThreads.h"
#include "zyn/renderers/pool/IProgressCallback.h"
#include "zyn/renderers/pool/OnAbortFunction.h"

namespace ZYN {

LoopGroup& LoopGroup::instance() {
    static LoopGroup group;
    return group;
}

LoopGroup& LoopGroup::instanceWithPriority(int priority) {
    LoopGroup& group = instance();
    group.setThreadPriority(priority);
    return group;
}

LoopGroup::LoopGroup() {
    const int processors = std::max(static_cast<int>(std::thread::hardware_concurrency()), 1);
    // Sized before any thread starts, because each worker reads its own entry at once.
    mWoken.assign(processors, false);
    try {
        mThreads.reserve(processors);
        for (int i = 0; i < processors; ++i)
            mThreads.emplace_back(&LoopGroup::workerMain, this, i);
    } catch (...) {
        // The destructor doesn't run when a constructor throws, and destroying a joinable
        // std::thread ends the process.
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

void LoopGroup::setLoopFunction(LoopThreadFunction* function) {
    // Null becomes a function that does nothing, so the workers can call it without a test.
    mpFunction = function ? function : &mNoWork;
}

void LoopGroup::workerMain(int thread) {
    // Directions along an axis have tiny components, whose products are denormal. Flushing them to
    // 0 avoids a large slowdown.
    _MM_SET_FLUSH_ZERO_MODE(_MM_FLUSH_ZERO_ON);

    int priority = 0;
    std::unique_lock lock(mMutex);
    for (;;) {
        // The flag keeps a wake-up that comes before the thread waits, and lets threads that
        // aren't needed sleep on.
        mStart.wait(lock, [&] { return mbQuit || mWoken[thread]; });
        if (mbQuit) return;
        mWoken[thread] = false;
        lock.unlock();
        if (priority != mnPriority) QelSetThreadPriority(priority = mnPriority);
        mpFunction->runShare(thread);
        lock.lock();
        // Counted under the lock, so the caller can't miss the last thread between its test and
        // its sleep.
        if (--mnActiveWorkers == 0) mDone.notify_one();
    }
}

void LoopGroup::start(int begin, int end, int chunk) {
    mpFunction->begin(begin, end, chunk);
    // Three indices wake three threads at most, and an empty range wakes none, so that the wait
    // returns at once.
    const int threads = std::clamp(end - begin, 0, mnThreadCount);
    {
        const std::lock_guard lock(mMutex);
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

bool LoopGroup::waitWithProgress(bool noPolling) {
    const bool reports = mpProgress && !noPolling;
    try {
        if (reports) poll();
    } catch (...) {
        // The function is on the caller's stack, so all threads must have left it.
        stop();
        wait();
        throw;
    }
    wait();
    const int total = mpFunction->getEnd();
    // Sent when all workers are done, after a stopped loop too.
    if (reports) mpProgress->progress(total, total);
    return !mpFunction->mbFailed;
}

// Reports until the last index is taken. The first result is ignored.
void LoopGroup::poll() {
    const int total = mpFunction->getEnd();
    mpProgress->progress(0, total);
    while (!waitFor(mpProgress->pollIntervalMs())) {
        // The counter also reaches the end when a thread fails, which ends the reports in the same
        // way.
        const int64_t started = mpFunction->getStarted();
        if (started >= total) return;
        if (mpProgress->progress(static_cast<int>(started), total)) continue;
        stop();
        return;
    }
}

void LoopGroup::stop() {
    // Drained first, so that no thread takes a new index after the abort function has run.
    mpFunction->drain();
    if (mpAbort) mpAbort->onAbort();
}

bool LoopGroup::run(int begin, int end, bool noPolling, int chunk) {
    start(begin, end, chunk);
    return waitWithProgress(noPolling);
}

bool LoopGroup::run(LoopThreadFunction* function, int begin, int end, IProgressCallback* progress,
                    OnAbortFunction* abort, int chunk) {
    // Clears the pointers to the caller's objects on return and on exceptions. The workers have
    // left the loop by then.
    const struct Forget {
        LoopGroup& mGroup;
        ~Forget() {
            mGroup.setLoopFunction(nullptr);
            mGroup.setProgressCallback(nullptr);
            mGroup.setAbortFunction(nullptr);
        }
    } forget{*this};
    setLoopFunction(function);
    setProgressCallback(progress);
    setAbortFunction(abort);
    return run(begin, end, false, chunk);
}

} // namespace ZYN
