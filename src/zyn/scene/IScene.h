#pragma once

#include <string>

#include "zyn/backgrounds/IBackgroundShader.h"
#include "zyn/cameras/ICamera.h"
#include "zyn/instances/IBaseGeometryInst.h"
#include "zyn/lights/IMeshLight.h"
#include "zyn/rayquery/IClipper.h"
#include "zyn/scene/IPrimitiveCollection.h"

namespace ZYN {

// Everything that a render needs. Fill it between renders; the next render detects what has to be
// rebuilt.
class IScene : public virtual IParameterCollection {
public:
    virtual void setCamera(const Ref<ICamera>& camera) = 0;
    virtual Ref<ICamera> getCamera() const = 0;

    // Null drops all geometry.
    virtual void setRoot(const Ref<IBaseGeometryInst>& root) = 0;

    // The lights of the analytic primitives.
    virtual void setLightCollection(const Ref<ILightCollection>& lights) = 0;
    virtual void setSecondLightCollection(const Ref<ILightCollection>& lights) = 0;

    virtual Ref<IBaseGeometryInst> getRoot() const = 0;

    // Creates an empty collection if the scene has none. There is only one, whatever its name.
    virtual void ensurePrimitiveCollection() = 0;
    virtual void ensurePrimitiveCollection(const std::string& name) = 0;
    virtual void setPrimitiveCollection(const Ref<IPrimitiveCollection>& primitives) = 0;

    virtual void setClipper(const Ref<IClipper>& clipper) = 0;
    virtual Ref<IClipper> getClipper() const = 0;
    virtual void setClipping(bool on) = 0;

    // Background 0 is for the camera and plain reflections, 1 for further reflections, 2 for
    // indirect light.
    virtual void setBackground0(const Ref<IBackgroundShader>& background) = 0;
    virtual Ref<IBackgroundShader> getBackground0() const = 0;
    virtual void setBackground1(const Ref<IBackgroundShader>& background) = 0;
    virtual Ref<IBackgroundShader> getBackground1() const = 0;
    virtual void setBackground2(const Ref<IBackgroundShader>& background) = 0;
    virtual Ref<IBackgroundShader> getBackground2() const = 0;

    virtual Ref<IMeshLight> getMeshLight() const = 0;
    virtual void setMeshLight(const Ref<IMeshLight>& light) = 0;

    // Whether rays pass through the back sides of triangles.
    virtual void enableCulling(uint32_t mask) = 0;
    virtual void disableCulling(uint32_t mask) = 0;
    virtual bool isCulling() const = 0;

    // The sum of `count` weights if something is in the way from `origin` along `direction`, else
    // 0. `stride` is the distance between weights in bytes.
    virtual float sumOccludedWeights(const float origin[3], int32_t count, const float direction[3],
                                     int32_t stride, const float* weights) = 0;

    // The distance from a surface at which secondary rays start.
    virtual void setRayEpsilon(float epsilon) = 0;
    virtual float getRayEpsilon() const = 0;
};

} // namespace ZYN
