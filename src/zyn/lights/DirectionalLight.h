#pragma once

#include "zyn/lighting/Light.h"
#include "zyn/lights/IDirectionalLight.h"
#include "zyn/math/Matrix4.h"

namespace ZYN {

// An infinitely distant light, such as the sun. Its radius is an angle: the light fills a cone with
// a half angle of the radius times 45 degrees, up to the whole sphere at 4.
class DirectionalLight : public virtual IDirectionalLight, public Light {
    ZYN_ASSET_TYPE(DirectionalLight, Light)

public:
    DirectionalLight();

    int32_t getLightKind() const override { return LIGHT_DIRECTIONAL; }
    void setDirection(float x, float y, float z) override;
    void setColor(float r, float g, float b) override { storeColor(r, g, b); }

    bool isPointLike() const override { return !(mfRadius > 0); }
    bool needsTerminatorOffset(const ShadingPoint& point) const override;
    bool isCulled(const ShadingPoint& point) const override;
    LightSample illuminate(float u, float v, const ShadingPoint& point, int index) const override;

    void parameterChanged(int index) override;

private:
    // From the scene towards the light. The length counts: a w other than 0 widens the cone.
    float4 mDirection = {0, 0, 1, 1};

    // Derived from the parameters.
    Matrix4 mFrameMatrix;
    float mfConeCosine = 1;
    float mfCullThreshold = 0; // no part of the cone reaches normals at or below this cosine
};

} // namespace ZYN
