#include "platform/QelThreads.h"

#include <unistd.h>

// How far the thread stands back from where it was. Here each thread has a niceness of its own.
static constexpr int kBelowNormal = 5;

void QelLowerThreadPriority() {
    if (nice(kBelowNormal) == -1) return; // the answer, or a refusal: the thread runs either way
}
