#include "zyn/tracing/IOROrderedList.h"

#include <algorithm>

#include "zyn/log/ILog.h"

namespace ZYN {
namespace {

void warn(const char* text) { GlobalLog()->log(SEVERITY_WARNING, std::string(text)); }

} // namespace

void IOROrderedList::SetCurrentObject(const void* object) {
    if (object)
        mpCurrent = object;
    else
        warn("IOROrderedList::SetCurrentObject Called with no object");
}

void IOROrderedList::push(float ior) {
    if (!mpCurrent)
        warn("IOROrderedList::push Asked to push item onto list with no object");
    else if (mnCount == kMaxEntries)
        warn("IOROrderedList::push Too many media inside each other");
    else
        mEntries[mnCount++] = {mpCurrent, ior};
}

float IOROrderedList::pop() {
    float ior = 1;
    if (!mpCurrent)
        warn("IOROrderedList::pop Asked to pop item off list but no object");
    else if (mnCount < 2)
        warn(
            "IOROrderedList::pop Trying to pop IOR list with only global IOR in it, cannot allow.");
    else if (!remove(mpCurrent, &ior))
        warn("IOROrderedList::pop Failed to find object to pop IOR for");
    return ior;
}

bool IOROrderedList::remove(const void* object, float* ior) {
    for (int i = mnCount - 1; i > 0; --i) {
        if (mEntries[i].mpObject != object) continue;
        *ior = mEntries[i].mfIOR;
        std::copy(mEntries + i + 1, mEntries + mnCount, mEntries + i);
        --mnCount;
        return true;
    }
    return false;
}

} // namespace ZYN
