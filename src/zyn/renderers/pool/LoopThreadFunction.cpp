/*
 * Hands out a loop's indices from one atomic counter, so a thread that is done early simply takes
 * more.
 */
#include "zyn/renderers/pool/LoopThreadFunction.h"

#include <algorithm>

namespace ZYN {

void LoopThreadFunction::begin(int begin, int end, int chunk) {
    mnNextIndex = begin;
    mnEndIndex = end;
    mnChunkSize = chunk;
    mbFailed = false;
}

void LoopThreadFunction::runShare(int thread) noexcept {
    const int step = std::max(mnChunkSize, 1);
    try {
        for (;;) {
            const int64_t from = mnNextIndex.fetch_add(step);
            if (from >= mnEndIndex) return;
            const int first = static_cast<int>(from);
            // For indices 0 to 9 in chunks of 4, the ranges start at 0, 4 and 8, and the last is
            // cut to end at 10.
            if (mnChunkSize == 0)
                runIndex(thread, first);
            else
                runRange(thread, first, static_cast<int>(std::min(from + step, mnEndIndex)));
        }
    } catch (...) {
        mbFailed = true;
        drain();
    }
}

} // namespace ZYN
