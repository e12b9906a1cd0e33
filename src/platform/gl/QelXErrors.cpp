#include "platform/gl/QelXErrors.h"

#include <algorithm>
#include <mutex>

#include "platform/gl/QelChain.h"

// Its macros break the headers of the standard library.
#include <X11/Xlibint.h>

namespace {

struct Held {
    Display* display = nullptr;
    unsigned long firstRequest = 0; // errors of earlier ones may still be on their way
    Held* fNext = nullptr;
};
constinit thread_local Held tHeld;

// Other threads may draw on the same connection.
constinit std::mutex gMutex;
constinit QelChain<Held> gHeld;

const Held* Find(const Display* display, unsigned long request) {
    const Held* held = gHeld.First();
    while (held && (held->display != display || request < held->firstRequest))
        held = held->fNext;
    return held;
}

// Xlib asks a connection's own functions before the program's handler. That one belongs to the
// host, whose other threads may change it at any time. (A handler for replies would hear of errors,
// too, but Xlib then waits for all requests of all threads, one by one.)
using Filter = decltype(&_XDefaultWireError);
Bool IsForHost(Display* display, XErrorEvent* error, xError*) {
    const std::scoped_lock lock(gMutex);
    return !Find(display, error->serial);
}

void Replace(Display* display, Filter before, Filter after) {
    std::replace(display->error_vec + 1, display->error_vec + 256, before, after);
}

} // namespace

void QelHoldXErrors(void* connection) {
    Display* const display = static_cast<Display*>(connection);
    if (tHeld.display == display) return;
    QelReleaseXErrors();
    tHeld = {display, XNextRequest(display)};
    XNoOp(display); // errors that GLX itself finds have the number of the latest request
    XESetWireToError(display, 0, nullptr); // makes the list, which has a place for each error
    LockDisplay(display);
    {
        const std::scoped_lock lock(gMutex);
        gHeld.Add(&tHeld);
        Replace(display, _XDefaultWireError, IsForHost);
    }
    UnlockDisplay(display);
}

void QelReleaseXErrors() {
    Display* const display = tHeld.display;
    if (!display) return;
    XSync(display, False);
    LockDisplay(display);
    {
        const std::scoped_lock lock(gMutex);
        gHeld.Remove(&tHeld);
        if (!Find(display, ~0ul)) Replace(display, IsForHost, _XDefaultWireError);
    }
    UnlockDisplay(display);
    tHeld = {};
}
