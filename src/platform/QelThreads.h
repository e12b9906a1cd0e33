// Thread functions that the standard library lacks.
#pragma once

// The calling thread's priority: 0 is the process's own, -1 and below yield to others. Raising it
// above 0 may need rights that the user lacks; then nothing changes.
void QelSetThreadPriority(int priority);
