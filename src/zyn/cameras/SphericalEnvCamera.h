#pragma once

#include "zyn/cameras/EnvironmentCamera.h"
#include "zyn/cameras/ISphericalEnvCamera.h"
#include "zyn/samplers/ProgressiveIntegrator2D.h"

namespace ZYN {

// Its frusta cover all directions, as a latitude-longitude image does. Its rays form a fixed fan in
// the planes x = constant, wherever the camera is.
class SphericalEnvCamera final : public virtual ISphericalEnvCamera, public EnvironmentCamera {
    ZYN_ASSET_TYPE(SphericalEnvCamera, Camera)

public:
    SphericalEnvCamera();

    void set(float radius, float nearPlane, float farPlane) override;
    void parameterChanged(int index) override;

    void buildPacketFrustum(const float4& filmX, const float4& filmY,
                            PacketFrustum4* out) const override;
    void generatePacket(RayPacket4* packet, RenderContext& context, float eyeOffset) const override;

private:
    float mfRadius = 1; // kept for the client
    ProgressiveIntegrator2D mSamples;
};

} // namespace ZYN
