#pragma once

#include "zyn/lighting/BaseLight.h"
#include "zyn/lighting/Integrator2D.h"
#include "zyn/lighting/ShadingPoint.h"
#include "zyn/samplers/ProgressiveIntegrator2D.h"

namespace ZYN {

class MaterialBRDF;
class PhongBRDF;

// The start of a shadow ray after lifting it off the surface. All lights of a point share it, so
// that it is computed once.
struct ShadowOrigin {
    float4 mPosition;
    bool mbValid = false;
};

// Base of the lights. It integrates over the light's extent, casts shadows and calls the BRDF; each
// kind of light defines the positions of its samples (illuminate) and its falloff (getAttenuation).
// Render threads call the const operations concurrently; setters run between renders.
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

    // The same inside a volume, where there is no surface to face away from the light.
    virtual void addUnorientedSampleContribution(float u, float v, const ShadingPoint& point,
                                                 const MaterialBRDF& brdf, bool shadows,
                                                 float4* sum) const;

    // Whether the light is so low over the face that flat triangles would shade themselves.
    virtual bool needsTerminatorOffset(const ShadingPoint&) const { return false; }

    // Whether no sample of the light can reach the point.
    virtual bool isCulled(const ShadingPoint&) const { return false; }

    // Whether the light is the same for all samples, so that none needs to be drawn.
    virtual bool isPointLike() const { return false; }

    // The light from a direction chosen by the caller.
    virtual LightSample radianceFromDirection(const float4& /*position*/,
                                              const float4& direction) const {
        return {direction, 1e8f, {0, 0, 0, 1}};
    }

    // The place (u, v) on the light. `index` numbers the samples of a request.
    virtual LightSample illuminate(float u, float v, const ShadingPoint& point, int index) const;

    // The same, weighted by the cosine to the normal. False below the horizon.
    virtual bool getDiffuseSample(float u, float v, const ShadingPoint& point, int index,
                                  LightSample* out) const;

    // A direction in the highlight around `axis`, and the light from there.
    virtual bool getSpecularSample(float u, float v, const ShadingPoint& point, const float4& axis,
                                   float exponent, int index, LightSample* out) const;

    // One of the two above, chosen at random by their shares of the surface's colours. The colour
    // compensates for the choice and includes shadows.
    bool getBRDFSample(float u, float v, const ShadingPoint& point, const PhongBRDF& brdf,
                       bool shadows, LightSample* out) const;

    virtual float4Result getAttenuation(const float4& /*position*/, const float4& /*direction*/,
                                        float /*distance*/) const {
        return float4(1.0f);
    }

    // Shaders call this once for each light of the hit's collections.
    virtual void addContribution(const ShadingPoint& point, ShadowOrigin* origin,
                                 const MaterialBRDF& brdf, const LightTerms& terms,
                                 float4* sum) const;

    // A full integration, for points inside a volume.
    void integrate(const ShadingPoint& point, const MaterialBRDF& brdf, bool shadows,
                   float4* sum) const;

    virtual void addUnshadowedContribution(const ShadingPoint& point, const MaterialBRDF& brdf,
                                           const LightTerms& terms, float4* sum) const;

    virtual bool usesEnvironmentSampling() const { return false; }

    // The number of samples for a BRDF. The light already divides their weights by it.
    virtual int getSpecularSampleCount() const { return 1; }
    virtual int getDiffuseSampleCount() const { return 1; }

    // The position for gathering light with shadows: slightly off the surface, so that it doesn't
    // shade itself.
    static ShadingPoint offSurface(const ShadingPoint& point);

    // The fraction of a sample's light that reaches the point, per channel.
    float4Result traceShadowRay(const ShadingPoint& point, const float4& direction,
                                float distance) const;

    // Derives the strata from "Samples" and the emitted colour from "Intensity" and "Color".
    // Subclasses that override it call it first.
    void parameterChanged(int index) override;

protected:
    Light() = default;

    // Parameters that several kinds share. Clients may rely on their order, which is that of the
    // calls. Constructors of subclasses end with parameterChanged.
    void addShadowParameters(); // "Casts Shadows", "Transparent Shadows"
    void addExtentParameters(); // "Radius", "Samples"
    void addColorParameters();  // "Intensity", "Color"

    // What a sample of the light adds inside a volume.
    void addScatteredLight(LightSample sample, const ShadingPoint& point, const MaterialBRDF& brdf,
                           bool shadows, float4* sum) const;

    // For the subclasses' setColor: the colour includes the intensity.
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
    // Adds one sample, numbered by the path's present length.
    void addNextSample(const ShadingPoint& point, const MaterialBRDF& brdf, const LightTerms& terms,
                       float4* sum) const;

    ProgressiveIntegrator2D mProgressiveIntegrator;
    Integrator2D mIntegrator; // all strata at once
};

} // namespace ZYN
