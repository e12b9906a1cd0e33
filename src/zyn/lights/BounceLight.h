#pragma once

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/core/objects/Ref.h"
#include "zyn/lighting/Light.h"
#include "zyn/lights/IBounceLight.h"

namespace ZYN {

// Light that the surroundings reflect. It doesn't light anything by itself: the code that wants it
// has to ask. Without a background there is none.
class BounceLight : public virtual IBounceLight, public Light {
    ZYN_ASSET_TYPE(BounceLight, Light)

public:
    BounceLight();

    int32_t getLightKind() const override { return LIGHT_BOUNCE; }
    void setColor(float r, float g, float b) override;
    void setBackground(const Ref<IBackgroundShader>& background);

    // The background's light from a direction.
    LightSample environmentRadiance(const float4& direction) const;

    // A uniformly distributed direction over the surface, and the light from there.
    bool sampleHemisphere(float u, float v, const ShadingPoint& point, LightSample* out) const;

    // One sample through the BRDF.
    void addBRDFContribution(float u, float v, const ShadingPoint& point, const MaterialBRDF& brdf,
                             bool shadows, float4* sum) const;

private:
    Ref<BackgroundShader> mpBackground;
};

} // namespace ZYN
