#pragma once

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/math/Matrix4.h"

namespace ZYN {

// A latitude-longitude image behind the scene. It gives no light, and reflections don't show it.
class EnvironmentMapBackground final : public BackgroundShader {
    ZYN_ASSET_TYPE(EnvironmentMapBackground, BackgroundShader)

public:
    EnvironmentMapBackground(); // "Background Color" is listed a second time, on the same colour

    ShadedColor shadeDirection(const Ray& ray) const override;
    ShadedColor shadeReflection(const float4&, bool) const override {
        return {{1, 0, 0, 0}, {1, 1, 1, 0}};
    }

private:
    Ref<Texture> mpEnvironmentMap;
    Matrix4 mEnvironmentTransform = Matrix4::identity(); // from the scene into the map
    float4 mColorOffset = float4(0.0f);                  // added to all texels
};

} // namespace ZYN
