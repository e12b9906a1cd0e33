#pragma once

#include <cstdint>

namespace ZYN {

// The root of all library objects. Interfaces and implementations derive from it virtually, so that
// an object has a single count.
// Only Ref counts. The count isn't atomic: never copy or drop a handle on a render thread.
class RefCountedObject {
public:
    virtual ~RefCountedObject() = default;
    RefCountedObject(const RefCountedObject&) = delete;
    RefCountedObject& operator=(const RefCountedObject&) = delete;

    uint32_t getRefCount() const { return mnRefCount; }

protected:
    RefCountedObject() = default;

private:
    template <class T>
    friend class Ref;

    mutable uint32_t mnRefCount = 0;
};

} // namespace ZYN
