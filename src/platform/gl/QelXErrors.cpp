#include "platform/gl/QelXErrors.h"

#include <X11/Xlib.h>

#include <atomic>
#include <mutex>

#include "platform/gl/QelChain.h"

namespace {

struct Held {
    Display* display = nullptr;
    unsigned long firstRequest = 0; // errors of earlier ones may still be on their way
    Held* fNext = nullptr;
};

constinit thread_local Held tHeld;

// X has one handler for all threads, and may call it on any of them.
constinit std::mutex gMutex;
constinit QelChain<Held> gHeld;
constinit std::atomic<XErrorHandler> gHostHandler = nullptr;

bool IsHeld(const Display* display, const XErrorEvent& error) {
    const std::scoped_lock lock(gMutex);
    const Held* held = gHeld.First();
    while (held && (held->display != display || error.serial < held->firstRequest))
        held = held->fNext;
    return held;
}

int HandleError(Display* display, XErrorEvent* error) {
    return IsHeld(display, *error) ? 0 : gHostHandler.load()(display, error);
}

} // namespace

void QelHoldXErrors(void* connection) {
    Display* const display = static_cast<Display*>(connection);
    if (tHeld.display == display) return;
    QelReleaseXErrors();
    tHeld = {display, XNextRequest(display)};
    XNoOp(display); // errors that GLX itself finds have the number of the latest request
    const std::scoped_lock lock(gMutex);
    if (!gHeld.First()) {
        const XErrorHandler before = XSetErrorHandler(HandleError);
        // Another thread may have put ours back, after it had its own for a while.
        if (before != HandleError) gHostHandler = before;
    }
    gHeld.Add(&tHeld);
}

void QelReleaseXErrors() {
    if (!tHeld.display) return;
    XSync(tHeld.display, False);
    const std::scoped_lock lock(gMutex);
    gHeld.Remove(&tHeld);
    tHeld = {};
    if (gHeld.First()) return;
    const XErrorHandler current = XSetErrorHandler(gHostHandler);
    if (current != HandleError) XSetErrorHandler(current); // another thread has set its own
}
