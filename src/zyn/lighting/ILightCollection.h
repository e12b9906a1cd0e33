#pragma once

#include "zyn/core/objects/Ref.h"
#include "zyn/lighting/ILight.h"

namespace ZYN {

// The lights of a geometry instance: at most 512. Instances can share a collection.
class ILightCollection : public virtual RefCountedObject {
public:
    virtual void addLight(const Ref<ILight>& light) = 0; // ignored when the collection is full
    virtual void removeLight(const Ref<ILight>& light) = 0;
    virtual uint32_t getLightCount() const = 0;

    // Null if the index is out of range.
    virtual Ref<ILight> getLight(int32_t index) const = 0;
    virtual void clearLights() = 0;
};

} // namespace ZYN
