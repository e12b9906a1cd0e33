#include "platform/gl/QelHostCall.h"

#include <utility>

#include "platform/gl/QelGLWindow.h"

namespace {

constinit thread_local QelGLVisit* tVisit = nullptr;

} // namespace

QelGLVisit::QelGLVisit(const QelGLWindow& own, QelGLBinding* host) : fOwn(own), fHost(*host) {
    tVisit = this;
}

QelGLVisit::~QelGLVisit() { tVisit = nullptr; }

QelHostCall::QelHostCall() : fVisit(std::exchange(tVisit, nullptr)) {
    if (!fVisit) return;
    fBefore = QelGLGetCurrentBinding();
    QelGLGiveBack(fVisit->fHost);
}

QelHostCall::~QelHostCall() {
    if (!fVisit) return;
    tVisit = fVisit;
    const QelGLWindow& own = fVisit->fOwn;
    QelGLBinding& host = fVisit->fHost;
    // Our context ends with the host's display. If it has another one, we don't know: a connection
    // to an X server can't be asked whether it is closed.
    const bool isElsewhere = host.isGLX && host.display != own.Binding().display;
    if (isElsewhere || !own.Exists()) host = QelGLGetCurrentBinding();
    // The host may have closed the window, too.
    if (own.Exists() && (own.MakeCurrentAt(fBefore) || own.MakeCurrent())) return;
    QelGLMakeCurrent({}); // what follows must not be drawn into the host's
}
