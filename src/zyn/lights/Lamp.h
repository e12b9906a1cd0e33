#pragma once

#include "zyn/lighting/Light.h"

namespace ZYN {

// A light at a place in the scene, which is what point and spot lights have in common. One with a
// radius is a disk that faces whatever it lights, and casts soft shadows. `Interface` is what the
// client sees of the kind.
template <class Interface>
class Lamp : public virtual Interface, public Light {
public:
    void setPosition(float x, float y, float z) override { mPosition = {x, y, z, 1}; }
    void setColor(float r, float g, float b) override { storeColor(r, g, b); }
    void setAttenuationCoefficients(float a, float b, float c) override {
        mAttenuation = {-1, a, b, c};
    }

    void setDistanceRange(float nearDistance, float farDistance) override {
        mAttenuation = {farDistance > 0 ? 1.0f : -1.0f, nearDistance, farDistance, 0};
    }

    bool isPointLike() const override { return !(mfRadius > 0); }
    LightSample illuminate(float u, float v, const ShadingPoint& point, int index) const override;

protected:
    // The unit direction from a point to the light's centre; zero when the light is right there.
    float4 directionFrom(const float4& point) const { return normalize(mPosition - point); }

    float getDistanceFalloff(float distance) const;

    float4 mPosition = {0, 0, 0, 1};

    // x above 0 switches the falloff on: full light up to the distance y, none from z on.
    float4 mAttenuation = float4(0.0f);
};

// 0 up to `low`, 1 from `high` on, and smooth in between. At `low` = `high` it is a hard step.
float smoothStep(float low, float high, float x);

} // namespace ZYN
