#pragma once

#include <atomic>
#include <cstdint>

namespace ZYN {

// The work of a parallel loop: it is called from several threads at once, and each index goes to
// one of them. `thread` counts from 0, to pick what belongs to a thread.
class LoopThreadFunction {
public:
    virtual void runIndex(int /*thread*/, int /*index*/) {}

    // Does the indices from begin to end - 1, in loops that are handed out in chunks.
    virtual void runRange(int /*thread*/, int /*begin*/, int /*end*/) {}

protected:
    ~LoopThreadFunction() = default;

private:
    friend class LoopGroup;

    void begin(int begin, int end, int chunk);

    // Does indices until none is left. An exception ends the loop for all threads.
    void runShare(int thread) noexcept;

    // No thread takes another index.
    void drain() { mnNextIndex = mnEndIndex; }

    // How many indices were handed out; they need not be done.
    int64_t getStarted() const { return mnNextIndex; }
    int getEnd() const { return static_cast<int>(mnEndIndex); }

    std::atomic<int64_t> mnNextIndex = 0; // runs past the end, by a chunk for each thread
    std::atomic<bool> mbFailed = false;
    int64_t mnEndIndex = 0;
    int32_t mnChunkSize = 0; // 0 calls runIndex
};

} // namespace ZYN
