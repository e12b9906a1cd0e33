#pragma once

#include <cstdint>

#include "zyn/core/Ref.h"
#include "zyn/core/RefCountedObject.h"

namespace ZYN {

class IGeometryLoader;

// A shape that geometry instances place in a scene. Everything is called between renders.
class IGeometry : public virtual RefCountedObject {
public:
    // Lets the geometry fetch its data when a scene first needs them.
    virtual void setLoader(const Ref<IGeometryLoader>& loader) = 0;

    // Tells that the client's data changed, so that the next render takes them anew. Returns the
    // new change stamp.
    virtual uint32_t touch() = 0;

    virtual void setUserData(uint64_t data) = 0;
    virtual uint64_t getUserData() const = 0;

    // Set as an opacity, read as the transparency 1 - opacity that secondary rays see.
    virtual void setUserScalar(float opacity) = 0;
    virtual float getUserScalar() const = 0;

    // A geometry with an attached object (a Volume) is followed by the rays that are inside it.
    virtual void setUserRef(const Ref<RefCountedObject>& object) = 0;
    virtual Ref<RefCountedObject> getUserRef() const = 0;
};

} // namespace ZYN
