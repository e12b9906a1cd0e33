#pragma once

#include "zyn/core/RefCountedObject.h"

namespace ZYN {

// Hears how far a render has come, on the thread that called it.
class IProgressCallback : public virtual RefCountedObject {
public:
    // False stops the render. The first and the last report of a render can't stop anything.
    virtual bool progress(int done, int total) = 0;

    // How long to wait until the next report; asked anew each time.
    virtual unsigned pollIntervalMs() = 0;
};

} // namespace ZYN
