#pragma once

#include "zyn/core/Ref.h"
#include "zyn/lighting/ILight.h"

namespace ZYN {

// The lights that a geometry instance is lit by: at most 16. Instances share collections.
class ILightCollection : public virtual RefCountedObject {
public:
    virtual void addLight(const Ref<ILight>& light) = 0; // ignored when the collection is full
    virtual void removeLight(const Ref<ILight>& light) = 0;
    virtual uint32_t getLightCount() const = 0;

    // Null outside 0 to getLightCount() - 1.
    virtual Ref<ILight> getLight(int32_t index) const = 0;
    virtual void clearLights() = 0;
};

} // namespace ZYN
