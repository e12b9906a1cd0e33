#pragma once

#include "zyn/lights/ISpotLight.h"
#include "zyn/lights/Lamp.h"

namespace ZYN {

// Shines from one place into a cone.
class SpotLight : public Lamp<ISpotLight> {
    ZYN_ASSET_TYPE(SpotLight, Light)

public:
    SpotLight();

    int32_t getLightKind() const override { return LIGHT_SPOT; }
    void setDirection(float x, float y, float z) override;
    void setConeAngles(float outer, float inner, float exponent) override;

    const float4& getPosition() const { return mPosition; }
    const float4& getDirection() const { return mDirection; }
    const float4& getFalloff() const { return mFalloff; }

    bool needsTerminatorOffset(const ShadingPoint& point) const override;
    bool isCulled(const ShadingPoint& point) const override;
    float4Result getAttenuation(const float4& position, const float4& direction,
                                float distance) const override;

    void parameterChanged(int index) override;

private:
    float getConeFactor(float cosine) const;

    float4 mDirection = {-1, -1, -1, 0}; // unit, from what is lit back to the light

    // x and y: the cosines of the outer and inner half angles, with a smooth transition in between.
    // z above 0 replaces it by a falloff with that exponent, scaled by w.
    float4 mFalloff = {0.9f, 0.96f, 0, 1};
};

} // namespace ZYN
