#pragma once

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/lighting/Light.h"
#include "zyn/lights/ISphericalEnvIBLLight.h"

namespace ZYN {

// Every direction of a background is an infinitely distant light. Samples go to the background's
// bright places if it knows them, otherwise they follow the surface's reflection.
class SphericalEnvIBLLight final : public Light, public virtual ISphericalEnvIBLLight {
    ZYN_ASSET_TYPE(SphericalEnvIBLLight, Light)

public:
    SphericalEnvIBLLight();

    int32_t getLightKind() const override { return LIGHT_DIRECTIONAL; }
    bool isPointLike() const override { return mbSteady; }

    // Stored, but the light's colours are those of the background.
    void setColor(float r, float g, float b) override;
    void setBackground(const Ref<IBackgroundShader>& background) override;

    // The BRDF draws suitable samples itself.
    void addSampleContribution(float u, float v, const ShadingPoint& point,
                               const MaterialBRDF& brdf, const LightTerms& terms,
                               float4* sum) const override;
    void addUnorientedSampleContribution(float u, float v, const ShadingPoint& point,
                                         const MaterialBRDF& brdf, bool shadows,
                                         float4* sum) const override;

    LightSample illuminate(float u, float v, const ShadingPoint& point, int index) const override;
    bool getDiffuseSample(float u, float v, const ShadingPoint& point, int index,
                          LightSample* out) const override;
    bool getSpecularSample(float u, float v, const ShadingPoint& point, const float4& axis,
                           float exponent, int index, LightSample* out) const override;

    // The background's light from a direction.
    LightSample environmentRadiance(const float4& direction) const;
    LightSample radianceFromDirection(const float4& /*position*/,
                                      const float4& direction) const override {
        return environmentRadiance(direction);
    }

    // One sample for both lobes of a surface, with the reflected colour. False if there is none.
    bool sampleAndShade(float u, float v, const ShadingPoint& point, const PhongBRDF& brdf,
                        bool shadows, LightSample* out) const;

    // Omits highlights: without shadows they would show the sky through everything.
    void addUnshadowedContribution(const ShadingPoint& point, const MaterialBRDF& brdf,
                                   const LightTerms& terms, float4* sum) const override;

    bool usesEnvironmentSampling() const override;

private:
    // The light from a direction, times the sample's weight.
    LightSample lightFrom(const DrawnDirection& drawn) const;

    float4 mParameterColor = float4(1.0f);
    bool mbSteady = false; // "Steady": no noise, but only sharp highlights have shadows
    Ref<BackgroundShader> mpBackground;
};

} // namespace ZYN
