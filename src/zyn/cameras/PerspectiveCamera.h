#pragma once

#include "zyn/cameras/Camera.h"
#include "zyn/cameras/IPerspectiveCamera.h"
#include "zyn/cameras/ScreenWindow.h"
#include "zyn/samplers/ProgressiveIntegrator2D.h"

namespace ZYN {

// A pinhole, or with focal blur a thin lens. All rays of one image position meet at the focus
// distance, as do the views of a stereo image.
class PerspectiveCamera final : public virtual IPerspectiveCamera, public Camera {
    ZYN_ASSET_TYPE(PerspectiveCamera, Camera)

public:
    PerspectiveCamera();

    void set(float fieldOfView, float aspect, float nearPlane, float farPlane, float interEyeAngle,
             float relativeEyeDisplacement) override;
    void set(float left, float right, float bottom, float top, float nearPlane, float farPlane,
             float interEyeAngle, float relativeEyeDisplacement) override;

    // Moves the eyes from one image of a stereo pair to the next. Takes effect without update(),
    // and doesn't count as a change.
    void setEyes(float interEyeAngle, float relativeEyeDisplacement);

    // The window follows the field of view only; a new near plane moves it without resizing.
    void parameterChanged(int index) override;

    void update(int32_t width, int32_t height) override;
    void updateLensTerms(); // a part of update(): what depends on the focus and the eyes
    float4 viewDirection(const float4& point) const override;
    bool hasSharpFocus() const override { return mfLensRadius == 0; }
    void generatePacket(RayPacket4* packet, RenderContext& context, float eyeOffset) const override;

    void buildPacketFrustum(const float4& filmX, const float4& filmY,
                            PacketFrustum4* out) const override;
    void buildFrustum(const float4& filmX, const float4& filmY, Frustum* out,
                      const BBox& sceneBounds) const override;

private:
    float convergingShift(float eyeOffset) const;
    void generateLensRays(RayPacket4* packet, float shift) const;

    // Four directions from the corners of a region, moved apart by the width of the lens.
    void lensCorners(const float4& filmX, const float4& filmY, float width, float4 out[4]) const;
    float4 lensCentre() const { return mEye + mUnitRight * mfFixedShift; }
    float4 eyeShift() const;
    bool isMirrored() const;

    ScreenWindow mWindow = {-0.5f, 0.5f, -0.5f, 0.5f}; // on the near plane
    float mfNear = 1;
    float mfFar = 2;
    float mfFieldOfView = 22.5f; // degrees, from the window's bottom to its top
    float mfAspect = 1;
    float mfParallax = 0;      // the distance between the eyes of a stereo image
    float mfInterEyeAngle = 0; // degrees between the eyes, as seen from the focus
    float mfRelativeEyeDisplacement = 0;
    int mnFieldOfViewIndex;

    // The results of update(), in the world.
    PlacedWindow mPlaced; // seen from the eye
    float4 mEye;
    float4 mUnitRight, mUnitUp;
    float mfPixelWidth = 0; // on the near plane
    float mfFixedShift = 0; // of the eye to the right, in every view
    float mfLensRadius = 0;
    float mfFocusRatio = 0; // focus distance by near plane; 0 for a camera that can't focus

    ProgressiveIntegrator2D mLensSamples;
};

} // namespace ZYN
