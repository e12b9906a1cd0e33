#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

#include "zyn/core/objects/RefCountedObject.h"

namespace ZYN {

// A counted reference to a RefCountedObject, which lives as long as any Ref to it. New objects have
// a count of 0: wrap them at once.
template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* object) : mpObject(object) { addCount(); }
    Ref(const Ref& other) : Ref(other.mpObject) {}
    Ref(Ref&& other) noexcept : mpObject(std::exchange(other.mpObject, nullptr)) {}

    // To a base class or an interface known at compile time.
    template <class Other>
    requires std::is_convertible_v<Other*, T*> Ref(const Ref<Other>& other)
        : Ref(static_cast<T*>(other.get())) {}

    // To any other class or interface: null if the object doesn't have it.
    template <class Other>
    requires(!std::is_convertible_v<Other*, T*>) explicit Ref(const Ref<Other>& other)
        : Ref(dynamic_cast<T*>(other.get())) {}

    ~Ref() { release(); }

    // By value, so that the new object is held before the old one is released.
    Ref& operator=(Ref other) noexcept {
        std::swap(mpObject, other.mpObject);
        return *this;
    }

    T* get() const { return mpObject; }
    T* operator->() const { return mpObject; }
    T& operator*() const { return *mpObject; }
    explicit operator bool() const { return mpObject != nullptr; }

    friend bool operator==(const Ref& a, const Ref& b) { return a.mpObject == b.mpObject; }
    friend bool operator==(const Ref& a, const T* b) { return a.mpObject == b; }

private:
    void addCount() const {
        if (mpObject) ++static_cast<const RefCountedObject*>(mpObject)->mnRefCount;
    }
    void release() {
        if (!mpObject) return;
        const RefCountedObject* object = mpObject;
        if (--object->mnRefCount == 0) delete object;
    }

    T* mpObject = nullptr;
};

} // namespace ZYN
