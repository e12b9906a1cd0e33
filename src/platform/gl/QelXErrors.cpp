#include "platform/gl/QelXErrors.h"

#include <X11/Xlibint.h>

namespace {

// Xlib asks it before the program's handler. That one belongs to the host, whose other threads may
// change it at any time.
struct Held {
    Display* display = nullptr;
    _XAsyncErrorState errors = {};
    _XAsyncHandler filter = {};
};
constinit thread_local Held tHeld;

} // namespace

void QelHoldXErrors(void* connection) {
    Display* const display = static_cast<Display*>(connection);
    if (tHeld.display == display) return;
    QelReleaseXErrors();
    tHeld.display = display;
    // Errors of earlier requests may still be on their way.
    tHeld.errors.min_sequence_number = XNextRequest(display);
    XNoOp(display); // errors that GLX itself finds have the number of the latest request
    LockDisplay(display);
    tHeld.filter = {display->async_handlers, _XAsyncErrorHandler,
                    reinterpret_cast<XPointer>(&tHeld.errors)};
    display->async_handlers = &tHeld.filter;
    UnlockDisplay(display);
}

void QelReleaseXErrors() {
    if (!tHeld.display) return;
    XSync(tHeld.display, False);
    LockDisplay(tHeld.display);
    DeqAsyncHandler(tHeld.display, &tHeld.filter);
    UnlockDisplay(tHeld.display);
    tHeld = {};
}
