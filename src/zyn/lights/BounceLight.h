#pragma once

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/core/Ref.h"
#include "zyn/lighting/Light.h"
#include "zyn/lights/IBounceLight.h"

namespace ZYN {

// Stands for light that the surroundings send back. It lights nothing by itself: whoever wants its
// light asks for it. Without a background there is none.
class BounceLight : public virtual IBounceLight, public Light {
    ZYN_ASSET_TYPE(BounceLight, Light)

public:
    BounceLight();

    int32_t getLightKind() const override { return LIGHT_BOUNCE; }
    void setColor(float r, float g, float b) override;
    void setBackground(const Ref<IBackgroundShader>& background);

    // What the background sends from a direction.
    LightSample environmentRadiance(const float4& direction) const;

    // A direction over the surface, all equally likely, and what comes from there.
    bool sampleHemisphere(float u, float v, const ShadingPoint& point, LightSample* out) const;

    // One sample through the BRDF.
    void addBRDFContribution(float u, float v, const ShadingPoint& point, const MaterialBRDF& brdf,
                             bool shadows, float4* sum) const;

private:
    Ref<BackgroundShader> mpBackground;
};

} // namespace ZYN
