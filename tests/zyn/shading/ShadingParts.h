// What the tests of shading are built from: a light that tells what it was asked, and one surface
// that a ray can hit.
#pragma once

#include <algorithm>

#include "../SceneParts.h"
#include "zyn/lighting/LightCollection.h"
#include "zyn/lighting/MaterialBRDF.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"
#include "zyn/scene/Scene.h"
#include "zyn/tracing/RenderContext.h"

// Shines in one direction, without shadows.
class StraightLight : public ZYN::Light {
    ZYN_ASSET_TYPE(StraightLight, ZYN::Light)

public:
    int32_t getLightKind() const override { return mnKind; }
    ZYN::LightSample illuminate(float, float, const ZYN::ShadingPoint&, int) const override {
        return mSample;
    }
    bool getDiffuseSample(float, float, const ZYN::ShadingPoint&, int,
                          ZYN::LightSample* out) const override {
        ++mnDiffuseSamples;
        *out = mSample;
        return true;
    }
    bool getSpecularSample(float, float, const ZYN::ShadingPoint&, const ZYN::float4& axis, float,
                           int index, ZYN::LightSample* out) const override {
        mHighlightAxis = axis;
        *out = mSample;
        return index != 1; // the second sample finds nothing
    }
    int getDiffuseSampleCount() const override { return 2; }
    int getSpecularSampleCount() const override { return 3; }
    ZYN::float4Result getAttenuation(const ZYN::float4&, const ZYN::float4&, float) const override {
        return ZYN::float4(0.5f);
    }
    void addContribution(const ZYN::ShadingPoint& point, ZYN::ShadowOrigin*,
                         const ZYN::MaterialBRDF& brdf, const ZYN::LightTerms&,
                         ZYN::float4* sum) const override {
        mbBackfacing = point.mbBackfacing;
        mNormal = point.mNormal;
        *sum += brdf.evaluate(point.mNormal, point.mView, mSample.mDirection, mSample.mColor);
    }

    int32_t mnKind = ZYN::LIGHT_POINT;
    ZYN::LightSample mSample = {{0, 0, 1, 0}, 1, {1, 1, 1, 0}};
    mutable int mnDiffuseSamples = 0;
    mutable bool mbBackfacing = false;
    mutable ZYN::float4 mNormal, mHighlightAxis;
};

// Lets one pattern serve for everything that the context samples.
inline void SetIntegrator(ZYN::RenderContext* context,
                          const ZYN::ProgressiveIntegrator2D& integrator) {
    const ZYN::ProgressiveIntegrator2D* integrators[5];
    std::ranges::fill(integrators, &integrator);
    context->setIntegrators(integrators);
}

// The unit square at z = 0, which faces up, in a scene that is ready to be traced.
class LitSquare {
public:
    explicit LitSquare(const ZYN::Ref<ZYN::IShader>& shader) {
        mpLights->addLight(mpLight);
        mpInstance = Place(mpMesh, shader);
        mpInstance->setLightCollection(mpLights);
        mpScene->setRoot(mpInstance);
    }

    // Call it again after a change of the scene.
    ZYN::RenderContext& prepare() {
        mContext.mpRayQuery = mpScene->prepareRayQuery();
        return mContext;
    }

    // The ray starts one unit above the square, or below it.
    static ZYN::Ray rayFrom(float side) { return {{0.25f, 0.5f, side, 1}, {0, 0, -side, 0}}; }

    const ZYN::Ref<OwnedMesh> mpMesh = MakeSquare();
    const ZYN::Ref<StraightLight> mpLight = new StraightLight;
    const ZYN::Ref<ZYN::LightCollection> mpLights = new ZYN::LightCollection;
    ZYN::Ref<ZYN::GeometryInst> mpInstance;
    const ZYN::Ref<ZYN::Scene> mpScene = new ZYN::Scene;
    ZYN::RenderContext mContext;
};
