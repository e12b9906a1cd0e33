// A host may use OpenGL in the functions that it offers. It finds the thread's context there as it
// was when it called the engine.
#pragma once

#include <type_traits>

#include "platform/gl/QelGLBinding.h"

class QelGLWindow;

// As long as it lives, the engine draws on this thread in its own context.
class QelGLVisit {
public:
    // `host` is to be current again afterwards. It becomes what the host leaves behind in one of
    // its functions if it may have closed its display there.
    QelGLVisit(const QelGLWindow& own, QelGLBinding* host);
    ~QelGLVisit();
    QelGLVisit(const QelGLVisit&) = delete;
    QelGLVisit& operator=(const QelGLVisit&) = delete;

private:
    friend class QelHostCall;
    const QelGLWindow& fOwn;
    QelGLBinding& fHost;
};

// The scope of a call. Does nothing on threads without a visit.
class QelHostCall {
public:
    QelHostCall();
    ~QelHostCall();
    QelHostCall(const QelHostCall&) = delete;
    QelHostCall& operator=(const QelHostCall&) = delete;

private:
    QelGLVisit* const fVisit;
    QelGLBinding fBefore;
};

// Every function of the host's is called by this one, except those for memory.
template <typename Result, typename... Values>
Result QelCallHost(Result (*function)(Values...), std::type_identity_t<Values>... values) {
    const QelHostCall inHostsContext;
    return function(values...);
}
