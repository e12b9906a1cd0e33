#pragma once

#include "zyn/cameras/EnvironmentCamera.h"
#include "zyn/cameras/ICylindricalEnvCamera.h"

namespace ZYN {

// The image is unrolled from a cylinder around the z axis. Focal blur has no effect.
class CylindricalEnvCamera final : public virtual ICylindricalEnvCamera, public EnvironmentCamera {
    ZYN_ASSET_TYPE(CylindricalEnvCamera, Camera)

public:
    CylindricalEnvCamera();

    // The cylinder keeps its height until a named parameter is written.
    void set(float fieldOfView, float nearPlane, float farPlane) override;
    void parameterChanged(int index) override;

    bool hasSharpFocus() const override { return mfLensRadius == 0; }
    void buildPacketFrustum(const float4& filmX, const float4& filmY,
                            PacketFrustum4* out) const override;
    void generatePacket(RayPacket4* packet, RenderContext& context, float eyeOffset) const override;

private:
    // The directions of four image positions, as rows.
    void directionsAt(const float4& filmX, const float4& filmY, float4 out[3]) const;

    float mfFieldOfView = 90; // degrees, from the lower edge to the upper one
    float mfHeight = 2;       // of a cylinder with the radius 1
};

} // namespace ZYN
