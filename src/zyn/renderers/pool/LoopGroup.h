#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "zyn/renderers/pool/LoopThreadFunction.h"

namespace ZYN {

class IProgressCallback;
class OnAbortFunction;

// The process's worker threads, one per logical processor. They sleep between loops, and end when
// the library is unloaded. One loop runs at a time.
class LoopGroup {
public:
    // Starts the threads on the first call. Throws if the system can't start any.
    static LoopGroup& instance();
    static LoopGroup& instanceWithPriority(int priority); // sets it too

    LoopGroup();
    ~LoopGroup();
    LoopGroup(const LoopGroup&) = delete;
    LoopGroup& operator=(const LoopGroup&) = delete;

    int getProcessorCount() const { return static_cast<int>(mThreads.size()); }

    // The number of threads for the next loops. Ignored outside 1 to getProcessorCount().
    void setThreadCount(int threads);

    // For the next loops; see QelSetThreadPriority().
    void setThreadPriority(int priority) { mnPriority = priority; }

    // The function and the reports of the next loops. They must outlive these, and may be null.
    void setLoopFunction(LoopThreadFunction* function);
    void setProgressCallback(IProgressCallback* progress) { mpProgress = progress; }
    void setAbortFunction(OnAbortFunction* abort) { mpAbort = abort; }

    // Starts a loop over the indices from begin to end - 1, one at a time or, with `chunk`, in
    // ranges of that length, and returns at once. Each start() needs its waitWithProgress().
    void start(int begin, int end, int chunk = 0);

    // Returns when the loop is done, and reports its progress meanwhile. If a report returns false,
    // no new index is started, and the abort function runs once. False if the loop function threw
    // on a thread.
    bool waitWithProgress(bool noPolling = false);

    // Both in one.
    bool run(int begin, int end, bool noPolling = false, int chunk = 0);

    // A loop with its own function and reports.
    bool run(LoopThreadFunction* function, int begin, int end,
             IProgressCallback* progress = nullptr, OnAbortFunction* abort = nullptr,
             int chunk = 0);

private:
    struct NoWork final : LoopThreadFunction {};

    void workerMain(int thread);
    void poll();
    void stop();
    void wait();
    bool waitFor(unsigned milliseconds); // true when all threads are done
    void endThreads();

    // The calling thread's settings. Workers only read them between start() and the loop's end.
    NoWork mNoWork;
    LoopThreadFunction* mpFunction = &mNoWork;
    IProgressCallback* mpProgress = nullptr;
    OnAbortFunction* mpAbort = nullptr;
    std::atomic<int> mnPriority = 0; // a new renderer sets it at any time

    std::mutex mMutex; // guards what follows
    std::condition_variable mStart;
    std::condition_variable mDone;
    std::vector<char> mWoken; // threads that have yet to begin the loop
    int mnActiveWorkers = 0;  // threads that have yet to finish it
    bool mbQuit = false;

    std::vector<std::thread> mThreads;
    int mnThreadCount = 0;
};

} // namespace ZYN
