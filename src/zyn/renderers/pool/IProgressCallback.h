#pragma once

#include "zyn/core/objects/RefCountedObject.h"

namespace ZYN {

// Receives the progress of a render, on the thread that called it.
class IProgressCallback : public virtual RefCountedObject {
public:
    // False stops the render, except in its first and last report.
    virtual bool progress(int done, int total) = 0;

    // The time until the next report; called each time.
    virtual unsigned pollIntervalMs() = 0;
};

} // namespace ZYN
