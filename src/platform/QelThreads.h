// What the standard library doesn't know about threads.
#pragma once

// The calling thread's rank among all threads of the machine: 0 for that of the process, -1 and
// less to let others go first. Above 0 it may take rights that the user lacks; then nothing
// changes.
void QelSetThreadPriority(int priority);
