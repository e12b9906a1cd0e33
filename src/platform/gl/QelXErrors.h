// X ends a program at the first error. The host must survive that it has closed the window that the
// engine draws into.
#pragma once

// From now on the errors on this connection to an X server are dropped. The host's handler gets all
// others.
void QelHoldXErrors(void* display);

// Waits until the server has answered what the calling thread asked since then. The host's handler
// gets all errors again.
void QelReleaseXErrors();
