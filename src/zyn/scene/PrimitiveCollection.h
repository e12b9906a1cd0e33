#pragma once

#include <map>
#include <memory>

#include "zyn/core/ChunkAllocator.h"
#include "zyn/core/Memory.h"
#include "zyn/primitives/PrimitiveBVH.h"
#include "zyn/ray/PreShader.h"
#include "zyn/ray/Primitive.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/scene/IPrimitiveCollection.h"
#include "zyn/scene/LightCollection.h"

namespace ZYN {

class RenderContext;

// Analytic primitives under one transform and one bounding-volume tree of their own. It is also the
// geometry that their hits report.
class PrimitiveCollection : public virtual IPrimitiveCollection,
                            public TransformedGeometry,
                            public LibraryAllocated {
public:
    PrimitiveCollection();
    ~PrimitiveCollection() override;

    void setLightCollection(const Ref<ILightCollection>& lights) override;
    void setSecondLightCollection(const Ref<ILightCollection>& lights) override;
    void beginPrimitives() override;
    void endPrimitives() override;
    void setCylinderPathClosed(bool closed) override;
    void addCylinderPath() override;
    bool addCylinderPathPoint(const PathPoint& point) override;
    bool registerShader(int32_t id, const Ref<IShader>& shader) override;
    void setCurrentShaderID(int32_t id) override;
    void setTubeRadii(float a, float b, int upAxis = 1) override;
    void setTubeRadius(float radius) override;
    void addSphere(const PathPoint& point) override;
    void setConePathClosed(bool closed) override;
    void addConePath() override;
    bool addConePathPoint(const PathPoint& point) override;

    // Render threads ask only a collection that holds something.
    bool isEmpty() const { return mPrimitives.empty(); }
    const Primitive* getPrimitive(uint32_t index) const { return mPrimitives[index]; }
    const LightCollection* getLightCollection() const override { return mpLightCollection.get(); }
    const LightCollection* getSecondLightCollection() const override {
        return mpSecondLightCollection.get();
    }

    // The nearest primitive inside the ray's interval, whose far end moves to the hit, or null. The
    // two forms differ in how they walk, and a context's mbUseStack says which to take; so do the
    // forms below, which answer any primitive on the way.
    const Primitive* traceClosestStack(Ray* ray) const;
    const Primitive* traceClosestRecursive(Ray* ray) const;
    const Primitive* traceAnyStack(Ray* ray) const;
    const Primitive* traceAnyRecursive(Ray* ray) const;

    // The same for shadow rays: what blocks the light needn't be the nearest.
    const Primitive* traceShadowStack(Ray* ray) const { return traceAnyStack(ray); }
    const Primitive* traceShadowRecursive(Ray* ray) const { return traceAnyRecursive(ray); }

private:
    struct BuildState;

    template <class Shape, class... Points>
    void addPrimitive(const Points&... points);
    template <class Segment>
    void addPath();

    enum class WALK { RECURSION, ARRAY };
    const Primitive* trace(HIT wanted, WALK walk, Ray* ray) const;

    struct alignas(64) CacheLine {
        char mBytes[64];
    };
    ChunkAllocator<CacheLine> mMemory; // of the primitives, which own nothing themselves
    PrimitiveBVH::Primitives mPrimitives;
    PrimitiveBVH mTree; // while primitives are added there is none
    std::map<int32_t, std::unique_ptr<PreShader>> mPreShaders; // by the shaders' ids
    std::unique_ptr<BuildState> mpBuild;                       // while primitives are added
    Ref<LightCollection> mpLightCollection;
    Ref<LightCollection> mpSecondLightCollection;
};

} // namespace ZYN
