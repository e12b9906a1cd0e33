#pragma once

#include "zyn/lighting/Light.h"

namespace ZYN {

// A light with a position: the common part of point and spot lights. With a radius it is a disk
// that faces the lit point, and casts soft shadows. `Interface` is the client's view of the light.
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
    // The unit direction from a point to the light's centre; zero if they coincide.
    float4 directionFrom(const float4& point) const { return normalize(mPosition - point); }

    float getDistanceFalloff(float distance) const;

    float4 mPosition = {0, 0, 0, 1};

    // x above 0 switches the falloff on: full light up to the distance y, none from z on.
    float4 mAttenuation = float4(0.0f);
};

// 0 up to `low`, 1 from `high` on, and smooth in between. If they are equal, a hard step.
float smoothStep(float low, float high, float x);

} // namespace ZYN
