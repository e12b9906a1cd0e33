#pragma once

#include <atomic>
#include <cstdint>

namespace ZYN {

// The body of a parallel loop. Several threads call it at once, each index once. `thread` counts
// from 0 and selects per-thread data.
class LoopThreadFunction {
public:
    virtual void runIndex(int /*thread*/, int /*index*/) {}

    // Runs the indices from begin to end - 1, in loops with chunks.
    virtual void runRange(int /*thread*/, int /*begin*/, int /*end*/) {}

protected:
    ~LoopThreadFunction() = default;

private:
    friend class LoopGroup;

    void begin(int begin, int end, int chunk);

    // Runs indices until none is left. An exception ends the loop for all threads.
    void runShare(int thread) noexcept;

    // Stops handing out indices.
    void drain() { mnNextIndex = mnEndIndex; }

    // The number of indices handed out, finished or not.
    int64_t getStarted() const { return mnNextIndex; }
    int getEnd() const { return static_cast<int>(mnEndIndex); }

    std::atomic<int64_t> mnNextIndex = 0; // runs past the end, by a chunk for each thread
    std::atomic<bool> mbFailed = false;
    int64_t mnEndIndex = 0;
    int32_t mnChunkSize = 0; // 0 calls runIndex
};

} // namespace ZYN
