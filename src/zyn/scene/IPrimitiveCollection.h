#pragma once

#include "zyn/lighting/ILightCollection.h"
#include "zyn/primitives/PathPoint.h"
#include "zyn/ray/IShader.h"

namespace ZYN {

// A single cone with a ball at each end.
struct Cone {
    PathPoint mEnds[2];
    int32_t mnShaderID = 0;
};

// Spheres, tubes and cones that are traced directly instead of as triangles. The calls between
// beginPrimitives and endPrimitives replace all of them.
class IPrimitiveCollection : public virtual RefCountedObject {
public:
    virtual void setLightCollection(const Ref<ILightCollection>& lights) = 0;
    virtual void setSecondLightCollection(const Ref<ILightCollection>& lights) = 0;

    virtual void beginPrimitives() = 0; // drops what there was
    virtual void endPrimitives() = 0;

    // One tube between each pair of consecutive points, with the first one's radius. A closed path
    // also connects the last point to the first.
    virtual void setCylinderPathClosed(bool closed) = 0;
    virtual void addCylinderPath() = 0;
    virtual bool addCylinderPathPoint(const PathPoint& point) = 0;

    // The client keeps the shaders alive. New primitives get the current one.
    virtual bool registerShader(int32_t id, const Ref<IShader>& shader) = 0;
    virtual void setCurrentShaderID(int32_t id) = 0;

    // Scales the whole collection by b / a along the upward axis (0 is x), so that tubes of radius
    // a are b high.
    virtual void setTubeRadii(float a, float b, int upAxis = 1) = 0;
    virtual void setTubeRadius(float radius) = 0;

    virtual void addSphere(const PathPoint& point) = 0;

    // Like tubes, but each point has its own radius.
    virtual void setConePathClosed(bool closed) = 0;
    virtual void addConePath() = 0;
    virtual bool addConePathPoint(const PathPoint& point) = 0;

    // The same as a path for each, but on all threads.
    virtual void addCones(const Cone* cones, int32_t count) = 0;

    // In place of endPrimitives, and faster, when all primitives are those of the last time in the
    // same order, and have hardly moved: as lines do that have the same width from everywhere.
    virtual void endMovedPrimitives() = 0;
};

} // namespace ZYN
