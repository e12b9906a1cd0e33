#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "zyn/renderers/pool/LoopThreadFunction.h"

namespace ZYN {

class IProgressCallback;
class OnAbortFunction;

// The worker threads of the process, one for each logical processor. They sleep between loops, and
// end when the library is unloaded. One loop runs at a time.
class LoopGroup {
public:
    // Starts the threads on the first call. Throws when the system gives none.
    static LoopGroup& instance();

    LoopGroup();
    ~LoopGroup();
    LoopGroup(const LoopGroup&) = delete;
    LoopGroup& operator=(const LoopGroup&) = delete;

    int getProcessorCount() const { return static_cast<int>(mThreads.size()); }

    // How many threads take part in a loop. Ignored outside 1 to getProcessorCount().
    void setThreadCount(int threads);

    // Runs the function for the indices from begin to end - 1, one at a time or, with `chunk`, in
    // ranges of that length, and returns when all are done. Meanwhile it reports to `progress`,
    // which may be null; when that answers false, no further index is begun, and `abort` runs once.
    // False when the function threw on a thread.
    bool run(LoopThreadFunction* function, int begin, int end,
             IProgressCallback* progress = nullptr, OnAbortFunction* abort = nullptr,
             int chunk = 0);

private:
    void workerMain(int thread);
    void start(LoopThreadFunction* function, int threads);
    void poll(IProgressCallback* progress, OnAbortFunction* abort, int total);
    void wait();
    bool waitFor(unsigned milliseconds); // true when all threads are done
    void endThreads();

    std::mutex mMutex; // guards what follows
    std::condition_variable mStart;
    std::condition_variable mDone;
    LoopThreadFunction* mpFunction = nullptr;
    std::vector<char> mWoken; // threads that have yet to begin the loop
    int mnActiveWorkers = 0;  // threads that have yet to finish it
    bool mbQuit = false;

    std::vector<std::thread> mThreads;
    int mnThreadCount = 0;
};

} // namespace ZYN
