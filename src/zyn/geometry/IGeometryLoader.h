#pragma once

#include "zyn/geometry/IGeometry.h"

namespace ZYN {

// Lets a client fill a geometry only when a scene needs it.
class IGeometryLoader : public virtual RefCountedObject {
public:
    virtual void load(const Ref<IGeometry>& geometry) = 0;
    virtual void unload(const Ref<IGeometry>& geometry) = 0;
};

} // namespace ZYN
