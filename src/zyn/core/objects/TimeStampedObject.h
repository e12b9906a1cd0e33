#pragma once

#include "zyn/core/objects/ChangeStamp.h"

namespace ZYN {

// An object that records its last change. Keep the stamp with any data derived from the object, and
// update the data when the stamp is later.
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
