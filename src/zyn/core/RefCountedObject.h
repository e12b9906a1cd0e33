#pragma once

#include <cstdint>

namespace ZYN {

// The root of every library object. Interfaces and their implementations derive from it virtually,
// so that an object has one count however many interfaces it has.
// Only Ref counts. The count isn't atomic: no handle is copied or dropped on a render thread.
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
