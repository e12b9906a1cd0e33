#pragma once

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/lighting/Light.h"
#include "zyn/lights/ISphericalEnvIBLLight.h"

namespace ZYN {

// Every direction of a background is a light, infinitely far away. Where the background knows its
// bright places the samples go there, else they follow the surface's reflection.
class SphericalEnvIBLLight final : public Light, public virtual ISphericalEnvIBLLight {
    ZYN_ASSET_TYPE(SphericalEnvIBLLight, Light)

public:
    SphericalEnvIBLLight();

    int32_t getLightKind() const override { return LIGHT_DIRECTIONAL; }

    // Kept, but the light's colours are those of the background.
    void setColor(float r, float g, float b) override;
    void setBackground(const Ref<IBackgroundShader>& background) override;

    // The BRDF draws the samples that suit it.
    void addSampleContribution(float u, float v, const ShadingPoint& point,
                               const MaterialBRDF& brdf, const LightTerms& terms,
                               float4* sum) const override;

    LightSample illuminate(float u, float v, const ShadingPoint& point, int index) const override;
    bool getDiffuseSample(float u, float v, const ShadingPoint& point, int index,
                          LightSample* out) const override;
    bool getSpecularSample(float u, float v, const ShadingPoint& point, const float4& axis,
                           float exponent, int index, LightSample* out) const override;

    // What the background sends from a direction.
    LightSample environmentRadiance(const float4& direction) const;
    LightSample radianceFromDirection(const float4& /*position*/,
                                      const float4& direction) const override {
        return environmentRadiance(direction);
    }

    // One sample for both lobes of a surface, with the colour that the surface reflects of it.
    // False when there is none.
    bool sampleAndShade(float u, float v, const ShadingPoint& point, const PhongBRDF& brdf,
                        bool shadows, LightSample* out) const;

    // Leaves out highlights: without shadows they would show the sky through everything.
    void addUnshadowedContribution(const ShadingPoint& point, const MaterialBRDF& brdf,
                                   const LightTerms& terms, float4* sum) const override;

    bool usesEnvironmentSampling() const override;

private:
    // What arrives from a direction, times the sample's weight.
    LightSample lightFrom(const float4& direction, float weight) const;

    float4 mParameterColor = float4(1.0f);
    Ref<BackgroundShader> mpBackground;
};

} // namespace ZYN
