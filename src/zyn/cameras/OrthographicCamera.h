#pragma once

#include "zyn/cameras/Camera.h"
#include "zyn/cameras/IOrthographicCamera.h"
#include "zyn/cameras/ScreenWindow.h"

namespace ZYN {

// Parallel rays, each from its own place in the window. For a picture of several views the window
// moves with the eye; they agree at no distance.
class OrthographicCamera final : public virtual IOrthographicCamera, public Camera {
    ZYN_ASSET_TYPE(OrthographicCamera, Camera)

public:
    OrthographicCamera();

    void set(float left, float right, float bottom, float top, float nearPlane,
             float farPlane) override;

    void update(int32_t width, int32_t height) override;
    float4 viewDirection(const float4& /*point*/) const override { return mDirection; }
    bool hasSharpFocus() const override { return true; }
    void generatePacket(RayPacket4* packet, RenderContext& context, float eyeOffset) const override;
    void buildFrustum(const float4& filmX, const float4& filmY, Frustum* out,
                      const BBox& sceneBounds) const override;

private:
    ScreenWindow mWindow = {-1, 1, -1, 1};
    float mfNear = 0;
    float mfFar = 1;
    float mfParallax = 0; // between the outermost eyes

    // The results of update(), in the world.
    PlacedWindow mPlaced;
    float4 mUnitRight;
    float4 mDirection; // as long as the transformer makes it
    float mfPixelWidth = 0;
};

} // namespace ZYN
