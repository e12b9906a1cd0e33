#pragma once

#include "zyn/geometry/IGeometry.h"
#include "zyn/instances/IBaseGeometryInst.h"
#include "zyn/lighting/ILightCollection.h"
#include "zyn/ray/IShader.h"
#include "zyn/rayquery/IClipper.h"

namespace ZYN {

// One geometry in the scene. Several instances may share a geometry, a shader and lights.
class IGeometryInst : public virtual IBaseGeometryInst {
public:
    // For faces without a shader of their own.
    virtual void setShader(const Ref<IShader>& shader) = 0;
    virtual void setClipper(const Ref<IClipper>& clipper) = 0;
    virtual void setGeometry(const Ref<IGeometry>& geometry) = 0;

    // The lights for all rays, and additional ones for directly visible surfaces.
    virtual void setLightCollection(const Ref<ILightCollection>& lights) = 0;
    virtual void setSecondLightCollection(const Ref<ILightCollection>& lights) = 0;
};

} // namespace ZYN
