#include "gl/context/QelGLOffscreenContext.h"

#include <utility>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/errors/QelGLExceptions.h"

namespace {

// Pictures are drawn into framebuffers, so the window's own size doesn't matter.
constexpr int kWindowSize = 512;

constexpr char kNoContext[] = "Unable to initialize offScreen WGL context";

// The log's wording is that of every system: WGL stands for what makes windows and contexts.
template <typename Action>
void Step(const char* announcement, Action action, const char* failure,
          const char* message = kNoContext) {
    QelLogPrint("%s", announcement);
    if (action()) return;
    QelLogPrint("%s Error: %X\n", failure, static_cast<unsigned>(QelGLWindow::LastError()));
    throw ExceptionOGL(message);
}

} // namespace

QelGLOffscreenContext::QelGLOffscreenContext(std::unique_ptr<QelGLWindow> window)
    : fWindow(std::move(window)) {
    Step(
        "WGL: Creating offscreen window...\n", [&] { return fWindow->Connect(); },
        "WGL Error: Unable to create the window!");
    Step(
        "WGL: Choosing pixel format...\n", [&] { return fWindow->ChooseFormat(); },
        "WGL Error: Cannot find suitable pixel format!");
    Step(
        "WGL: Setting pixel format...\n",
        [&] { return fWindow->CreateSurface(kWindowSize, kWindowSize); },
        "WGL Error: Unable to set pixel format on device context.");
    Step(
        "WGL: Creating OpenGL context...\n", [&] { return fWindow->CreateContext(); },
        "WGL Error: Cannot create OpenGL Context:", "OpenGL context is invalid");
    Step(
        "WGL: Making context current...\n", [&] { return fWindow->MakeCurrent(); },
        "WGL Error: Cannot make this context current:");
}

QelGLOffscreenContext::~QelGLOffscreenContext() {
    QelLogPrint("WGL: Deleting OpenGL context...\n");
}

bool QelGLOffscreenContext::makeCurrent() const {
    const bool ok = fWindow->MakeCurrent();
    return QEL_ASSERT(ok, "The engine's OpenGL context can't be made current");
}

bool QelGLOffscreenContext::makeCurrentAt(const QelGLBinding& surface) const {
    const bool ok = fWindow->MakeCurrentAt(surface);
    return QEL_ASSERT(ok, "The engine can't draw into the host's window");
}
