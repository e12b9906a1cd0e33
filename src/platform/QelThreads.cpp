#include "platform/QelThreads.h"

#include <sys/resource.h>
#include <unistd.h>

// How much niceness a step of priority stands for.
static constexpr int kNicenessPerStep = 5;

void QelSetThreadPriority(int priority) {
    const int ofProcess = getpriority(PRIO_PROCESS, getpid());
    setpriority(PRIO_PROCESS, 0, ofProcess - priority * kNicenessPerStep); // of this thread alone
}
