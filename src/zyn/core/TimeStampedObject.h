#pragma once

#include "zyn/core/ChangeStamp.h"

namespace ZYN {

// An object that tells when it last changed. Whoever keeps something derived from it remembers the
// stamp, and works again when the stamp has become later.
class TimeStampedObject {
public:
    uint32_t getChangeStamp() const { return mnTimeStamp; }
    void markChanged() { mnTimeStamp = NextChangeStamp(); }

protected:
    enum NeverChanged { NEVER_CHANGED };

    TimeStampedObject() : mnTimeStamp(NextChangeStamp()) {}
    explicit TimeStampedObject(NeverChanged) : mnTimeStamp(0) {}
    ~TimeStampedObject() = default;

private:
    uint32_t mnTimeStamp;
};

} // namespace ZYN
