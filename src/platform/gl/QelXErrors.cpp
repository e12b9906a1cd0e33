#include "platform/gl/QelXErrors.h"

#include <X11/Xlib.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>
#include <vector>

namespace {

struct Held {
    Display* display = nullptr;
    unsigned long firstRequest = 0; // errors of earlier ones may still be on their way

    bool operator==(const Held&) const = default;
};

constinit thread_local Held tHeld;

// X has one handler for all threads, and may call it on any of them.
std::mutex gMutex;
std::vector<Held> gHeld;
std::atomic<XErrorHandler> gHostHandler;

bool IsHeld(const Display* display, const XErrorEvent& error) {
    const std::scoped_lock lock(gMutex);
    return std::ranges::any_of(gHeld, [&](const Held& held) {
        return held.display == display && error.serial >= held.firstRequest;
    });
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
    if (gHeld.empty()) gHostHandler = XSetErrorHandler(HandleError);
    gHeld.push_back(tHeld);
}

void QelReleaseXErrors() {
    if (!tHeld.display) return;
    XSync(tHeld.display, False);
    const std::scoped_lock lock(gMutex);
    gHeld.erase(std::ranges::find(gHeld, std::exchange(tHeld, {})));
    if (!gHeld.empty()) return;
    const XErrorHandler current = XSetErrorHandler(gHostHandler);
    if (current != HandleError) XSetErrorHandler(current); // another thread has set its own
}
