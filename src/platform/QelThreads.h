// What the standard library doesn't know about threads.
#pragma once

// Lets other programs and the host's own threads go before the calling thread.
void QelLowerThreadPriority();
