#pragma once

#include <vector>

#include "zyn/geometry/EmissiveTriangles.h"
#include "zyn/lighting/Light.h"
#include "zyn/lights/IMeshLight.h"
#include "zyn/lights/mesh/MeshLightGrid.h"
#include "zyn/lights/mesh/MeshLightTree.h"

namespace ZYN {

class Primitive;
class Shader;

// A light made of a scene's emissive triangles.
//
// Surfaces ask two estimators for one sample each. The gather sends a ray where the surface
// reflects most, which is good for large or near triangles. The virtual light aims at a triangle,
// which is good for small or distant ones. Light that both can find is weighted so that it counts
// once. Matt surfaces far from all triangles do without the gather.
class MeshLight : public virtual IMeshLight, public Light, public EmissiveTriangles {
    ZYN_ASSET_TYPE(MeshLight, Light)

public:
    MeshLight();

    int32_t getLightKind() const override { return LIGHT_MESH; }
    void setColor(float r, float g, float b) override { storeColor(r, g, b); }

    int32_t addTriangle(uint32_t face, const float4* p0, const float4* p1, const float4* p2,
                        const PreShader* preShader) override;
    void clear() override;
    bool rebuildIfDirty() override;
    bool followEmission() override;
    bool resetGrid(); // forgets how much each triangle matters; false without memory
    void setSceneBounds(const BBox& bounds) override { mGrid.setSceneBounds(bounds); }

    // The number of cells with their own choice of triangles. Between renders.
    void setGridResolution(int32_t nx, int32_t ny, int32_t nz) {
        mGrid.setGridResolution(nx, ny, nz);
    }

    bool needsTerminatorOffset(const ShadingPoint&) const override { return true; }
    bool isCulled(const ShadingPoint&) const override;

    // The BRDF asks for the samples below.
    void addSampleContribution(float u, float v, const ShadingPoint& point,
                               const MaterialBRDF& brdf, const LightTerms& terms,
                               float4* sum) const override;
    void addUnorientedSampleContribution(float u, float v, const ShadingPoint& point,
                                         const MaterialBRDF& brdf, bool shadows,
                                         float4* sum) const override;
    int getDiffuseSampleCount() const override { return kEstimators; }
    int getSpecularSampleCount() const override { return kEstimators; }

    // `index` selects the estimator. The colour already compensates for the choice of the
    // direction.
    LightSample illuminate(float u, float v, const ShadingPoint& point, int index) const override;
    bool getSpecularSample(float u, float v, const ShadingPoint& point, const float4& axis,
                           float exponent, int index, LightSample* out) const override;

private:
    enum ESTIMATOR { GATHER, VIRTUAL_LIGHT, kEstimators };

    // What an estimator found.
    struct Found {
        LightSample mSample;
        const MeshLightNode* mpTriangle = nullptr; // known only with virtual lights
        float mfFraction = 0;                      // of the hemisphere, which the triangle covers
        float mfProbability = 0;                   // of the triangle's choice as a virtual light
    };
    bool traceGatherRay(const ShadingPoint& point, const float4& direction, Found* out) const;
    bool sampleVirtualLight(float u, float v, const ShadingPoint& point, Found* out) const;
    bool canGather(const ShadingPoint& point, const Found& virtualLight) const;

    bool mbEvaluateDiffuse = true;
    bool mbUseGather = true;
    bool mbUseVirtualLights = true;
    float4 mPosition = {0, 5, 0, 1}; // a parameter without effect

    std::vector<const Shader*> mEmitters; // of the triangles
    uint32_t mnGridStamp = 0;             // when the grid was last reset
    MeshLightTree mTree;
    MeshLightGrid mGrid{mTree};
};

} // namespace ZYN
