#pragma once

#include "zyn/lights/IPointLight.h"
#include "zyn/lights/Lamp.h"

namespace ZYN {

// Shines in all directions from one place.
class PointLight : public Lamp<IPointLight> {
    ZYN_ASSET_TYPE(PointLight, Light)

public:
    PointLight();

    int32_t getLightKind() const override { return LIGHT_POINT; }
    bool needsTerminatorOffset(const ShadingPoint& point) const override;
    bool isCulled(const ShadingPoint& point) const override;
    float4Result getAttenuation(const float4&, const float4&, float distance) const override {
        return float4(getDistanceFalloff(distance));
    }
};

} // namespace ZYN
