#pragma once

namespace ZYN {

// The media that a refracted ray is inside, the innermost last. Any address can stand for an
// object. The first entry is what surrounds the scene, and stays. Copies are cheap and hold no
// memory. Refused operations are logged, and change nothing.
class IOROrderedList {
public:
    static constexpr float kAir = 1.000293f;

    explicit IOROrderedList(float surrounding = kAir) { resetTo(surrounding); }

    // Forgets all media but a new surrounding one.
    void resetTo(float surrounding) {
        mEntries[0] = {nullptr, surrounding};
        mnCount = 1;
    }

    // The object that push and pop act on.
    void SetCurrentObject(const void* object);
    void push(float ior);
    float pop(); // the index that was removed; 1 when there was none

    float currentIOR() const { return mnCount > 0 ? mEntries[mnCount - 1].mfIOR : 1; }

    // Removes the innermost entry of an object, whichever is current.
    bool remove(const void* object, float* ior);

    int size() const { return mnCount; }

private:
    // More than the longest path through transparent surfaces can enter.
    static constexpr int kMaxEntries = 32;

    struct Entry {
        const void* mpObject;
        float mfIOR;
    };
    Entry mEntries[kMaxEntries];
    int mnCount = 0;
    const void* mpCurrent = nullptr;
};

} // namespace ZYN
