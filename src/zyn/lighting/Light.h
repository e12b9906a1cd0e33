#pragma once

#include "zyn/lighting/BaseLight.h"
#include "zyn/lighting/Integrator2D.h"
#include "zyn/lighting/ShadingPoint.h"
#include "zyn/samplers/ProgressiveIntegrator2D.h"

namespace ZYN {

class MaterialBRDF;
class PhongBRDF;

// A shadow ray's start that was lifted off a surface. The lights of one point share it, so that the
// surface is asked once.
struct ShadowOrigin {
    float4 mPosition;
    bool mbValid = false;
};

// The base of the lights. It integrates over the light's extent, casts shadows and talks to the
// BRDF; a kind of light says where its samples lie (illuminate) and how it fades (getAttenuation).
// Render threads call the const operations at the same time; setters run between renders.
//
// u and v are sample coordinates from 0 to 1, both included. Operations that end in `sum` add to
// it.
class Light : public BaseLight {
    ZYN_ASSET_TYPE(Light, BaseLight)

public:
    int32_t getLightKind() const override { return LIGHT_NONE; }
    void setCastsShadows(bool casts) override;
    void setTransparentShadows(bool transparent) override;
    bool getCastsShadows() const override { return mbCastsShadows; }
    bool getTransparentShadows() const override { return mbTransparentShadows; }
    void setRadius(float radius) override;
    float getRadius() const override { return mfRadius; }
    void setSamples(int32_t samples) override;
    int32_t getSamples() const override { return mnSamples; }

    // One sample of the light against the BRDF.
    virtual void addSampleContribution(float u, float v, const ShadingPoint& point,
                                       const MaterialBRDF& brdf, const LightTerms& terms,
                                       float4* sum) const;

    // The same inside a volume, where no surface turns away from the light.
    virtual void addUnorientedSampleContribution(float u, float v, const ShadingPoint& point,
                                                 const MaterialBRDF& brdf, bool shadows,
                                                 float4* sum) const;

    // True when the light stands so low over the face that flat triangles would shade themselves.
    virtual bool needsTerminatorOffset(const ShadingPoint&) const { return false; }

    // True when no sample of the light can reach the point.
    virtual bool isCulled(const ShadingPoint&) const { return false; }
    virtual bool isPointLike() const { return false; }

    // What arrives from a direction that the caller chose.
    virtual LightSample radianceFromDirection(const float4& /*position*/,
                                              const float4& direction) const {
        return {direction, 1e8f, {0, 0, 0, 1}};
    }

    // The place (u, v) on the light. `index` counts the samples of one request.
    virtual LightSample illuminate(float u, float v, const ShadingPoint& point, int index) const;

    // The same, weighted by the cosine to the normal. False below the horizon.
    virtual bool getDiffuseSample(float u, float v, const ShadingPoint& point, int index,
                                  LightSample* out) const;

    // A direction in the highlight around `axis`, and what arrives from there.
    virtual bool getSpecularSample(float u, float v, const ShadingPoint& point, const float4& axis,
                                   float exponent, int index, LightSample* out) const;

    // One of the two above, by chance: the larger share of the surface's colours is the likelier
    // one. The colour makes up for the choice, and holds what shadows leave of it.
    bool getBRDFSample(float u, float v, const ShadingPoint& point, const PhongBRDF& brdf,
                       bool shadows, LightSample* out) const;

    virtual float4 getAttenuation(const float4& /*position*/, const float4& /*direction*/,
                                  float /*distance*/) const {
        return float4(1.0f);
    }

    // What shaders call, once for each light of the hit's collections.
    virtual void addContribution(const ShadingPoint& point, ShadowOrigin* origin,
                                 const MaterialBRDF& brdf, const LightTerms& terms,
                                 float4* sum) const;

    // A full integration, for points inside a volume.
    void integrate(const ShadingPoint& point, const MaterialBRDF& brdf, bool shadows,
                   float4* sum) const;

    virtual void addUnshadowedContribution(const ShadingPoint& point, const MaterialBRDF& brdf,
                                           const LightTerms& terms, float4* sum) const;

    virtual bool usesEnvironmentSampling() const { return false; }

    // How many samples a BRDF asks for. The light divides their weights itself.
    virtual int getSpecularSampleCount() const { return 1; }
    virtual int getDiffuseSampleCount() const { return 1; }

    // Where light with shadows is gathered: a little off the surface, or it would shade itself.
    static ShadingPoint offSurface(const ShadingPoint& point);

    // The share of a sample's light, for each channel, that gets from it to the point.
    float4 traceShadowRay(const ShadingPoint& point, const float4& direction, float distance) const;

    // Derives the strata from "Samples" and the emitted colour from "Intensity" and "Color". A
    // kind's own handler calls it first.
    void parameterChanged(int index) override;

protected:
    Light() = default;

    // Parameters that several kinds have. Clients may count on their order, which is that of the
    // calls. A kind's constructor ends with parameterChanged.
    void addShadowParameters(); // "Casts Shadows", "Transparent Shadows"
    void addExtentParameters(); // "Radius", "Samples"
    void addColorParameters();  // "Intensity", "Color"

    // For the kinds' setColor: the intensity is in the colour.
    void storeColor(float r, float g, float b);

    float4 mColor = float4(1.0f);
    float mfIntensity = 1;
    float4 mPremultipliedColor = float4(1.0f); // what the light emits
    bool mbCastsShadows = false;
    bool mbTransparentShadows = false;
    bool mbEvaluateHighlights = false;
    float mfRadius = 0;
    int32_t mnSamples = 64;

private:
    // Adds one sample, which belongs to the path at its present length.
    void addNextSample(const ShadingPoint& point, const MaterialBRDF& brdf, const LightTerms& terms,
                       float4* sum) const;

    ProgressiveIntegrator2D mProgressiveIntegrator;
    Integrator2D mIntegrator; // all strata at once
};

} // namespace ZYN
