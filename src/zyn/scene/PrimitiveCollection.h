/*
 * Holds analytic primitives for tracing and takes them from the client in one build at a time. The
 * inherited PrimitiveSet keeps the list and the tree, while this class owns the memory and the
 * pre-shaders that the primitives need. Primitives point to pre-shaders, and these refer back to
 * the collection for its lights, so neither may be used after it is gone.
 */
#pragma once

#include <map>
#include <memory>

#include "zyn/core/memory/ChunkAllocator.h"
#include "zyn/core/memory/Memory.h"
#include "zyn/lighting/LightCollection.h"
#include "zyn/primitives/PrimitiveSet.h"
#include "zyn/ray/PreShader.h"
#include "zyn/scene/IPrimitiveCollection.h"

namespace ZYN {

// The analytic primitives that a client adds, with their shaders and lights.
class PrimitiveCollection : public virtual IPrimitiveCollection,
                            public PrimitiveSet,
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
    void addCones(const Cone* cones, int32_t count) override;
    void endMovedPrimitives() override;

    const LightCollection* getLightCollection() const override { return mpLightCollection.get(); }
    const LightCollection* getSecondLightCollection() const override {
        return mpSecondLightCollection.get();
    }

private:
    struct BuildState;
    // The unit of allocation. Its alignment makes each primitive start on a 64-byte boundary.
    struct alignas(64) CacheLine {
        char mBytes[64];
    };

    // Gives raw room for `count` shapes in one piece, to construct them in; throws when there is
    // none.
    template <class Shape>
    CacheLine* takeMemory(uint64_t count);
    // Null for an id that isn't registered.
    const PreShader* findPreShader(int32_t shaderID) const;
    template <class Shape, class... Points>
    Shape* addPrimitive(const Points&... points);
    template <class Segment>
    void addPath();
    void buildTree(bool asBefore);

    ChunkAllocator<CacheLine> mMemory; // of the primitives, which own nothing themselves
    // Primitives keep plain pointers to these, so they are dropped only together with the
    // primitives.
    std::map<int32_t, std::unique_ptr<PreShader>> mPreShaders; // by the shaders' ids
    std::unique_ptr<BuildState> mpBuild;                       // while primitives are added
    Ref<LightCollection> mpLightCollection;
    Ref<LightCollection> mpSecondLightCollection;
};

} // namespace ZYN
