#include "platform/QelThreads.h"

#include <sys/resource.h>
#include <unistd.h>

// In steps of `nice`, which count for each thread on its own.
static constexpr int kBelowNormal = 5;

void QelLowerThreadPriority() { setpriority(PRIO_PROCESS, gettid(), kBelowNormal); }
