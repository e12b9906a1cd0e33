#pragma once

#include <cstdint>

#include "zyn/core/objects/Ref.h"
#include "zyn/core/objects/RefCountedObject.h"

namespace ZYN {

class IGeometryLoader;

// A shape that geometry instances place in a scene. Only call it between renders.
class IGeometry : public virtual RefCountedObject {
public:
    // The loader provides the geometry's data when a scene first needs it.
    virtual void setLoader(const Ref<IGeometryLoader>& loader) = 0;

    // Reports that the client's data changed, so that the next render reads it again. Returns the
    // new change stamp.
    virtual uint32_t touch() = 0;

    virtual void setUserData(uint64_t data) = 0;
    virtual uint64_t getUserData() const = 0;

    // Not what was set: set as an opacity, read as the transparency 1 - opacity that secondary rays
    // see.
    virtual void setUserScalar(float opacity) = 0;
    virtual float getUserScalar() const = 0;

    // Rays keep track of being inside a geometry with an attached object (a Volume).
    virtual void setUserRef(const Ref<RefCountedObject>& object) = 0;
    virtual Ref<RefCountedObject> getUserRef() const = 0;
};

} // namespace ZYN
