/*
 * Sends rays from an eye through a window on the near plane. update() places both in the world,
 * and updateLensTerms() derives the focus ratio, lens radius and fixed eye shift from the
 * parameters. generatePacket() first makes pinhole rays, and passes them on to generateLensRays()
 * only if the lens has a size or the eye is shifted.
 */
#include "zyn/cameras/PerspectiveCamera.h"

#include <algorithm>

#include "zyn/ray/RayPacket4.h"

namespace ZYN {

static constexpr float kRadians = kPi / 180;

PerspectiveCamera::PerspectiveCamera() {
    // The index is kept so that parameterChanged() can tell when the window has to be computed
    // again.
    mnFieldOfViewIndex = addFloatParameter("Field Of View", &mfFieldOfView);
    addFloatParameter("Near Plane", &mfNear);
    addFloatParameter("Far Plane", &mfFar);
    addFloatParameter("Focus Distance", &mfFocusDistance);
    addFloatParameter("Focal Blur", &mfFocalBlur);
    addFloatParameter("Relative Eye Displacement", &mfRelativeEyeDisplacement);
    addFloatParameter("Inter Eye Angle", &mfInterEyeAngle);
    addFloatParameter("Parallax", &mfParallax);
    addIntParameter("Horizontal Views", &mnHorizontalViews);
    addIntParameter("Current Horizontal View", &mnCurrentHorizontalView);
    addBoolParameter("Horizontal Interleaving", &mbHorizontalInterleaving);
    addBoolParameter("Horizontal Side By Side", &mbHorizontalSideBySide);
    addBoolParameter("Render anaglyph stereo", &mbAnaglyph);
    addIntParameter("Anaglyph stereo scheme", &mnAnaglyphScheme);
}

void PerspectiveCamera::set(float fieldOfView, float aspect, float nearPlane, float farPlane,
                            float interEyeAngle, float relativeEyeDisplacement) {
    mfFieldOfView = fieldOfView;
    mfAspect = aspect;
    // With a near distance of 1, 90 degrees and an aspect of -1.5, top is 1, right is 1.5 and
    // upright is -1, so the window gets the bottom 1 and the top -1.
    const float top = nearPlane * std::tan(fieldOfView * 0.5f * kRadians);
    const float right = top * std::abs(aspect);
    const float upright = aspect < 0 ? -top : top;
    set(-right, right, -upright, upright, nearPlane, farPlane, interEyeAngle,
        relativeEyeDisplacement);
}

void PerspectiveCamera::set(float left, float right, float bottom, float top, float nearPlane,
                            float farPlane, float interEyeAngle, float relativeEyeDisplacement) {
    mWindow = {left, right, bottom, top};
    mfNear = nearPlane;
    mfFar = farPlane;
    mfInterEyeAngle = interEyeAngle;
    mfRelativeEyeDisplacement = relativeEyeDisplacement;
    markChanged();
}

// Renews the derived lens terms at once, without placing the window again or calling
// markChanged().
void PerspectiveCamera::setEyes(float interEyeAngle, float relativeEyeDisplacement) {
    mfInterEyeAngle = interEyeAngle;
    mfRelativeEyeDisplacement = relativeEyeDisplacement;
    updateLensTerms();
}

void PerspectiveCamera::parameterChanged(int index) {
    mnHorizontalViews = std::max(mnHorizontalViews, 1);
    // A new angle builds a window symmetric about the axis from the last aspect, replacing one
    // that was given by its edges.
    if (index == mnFieldOfViewIndex)
        set(mfFieldOfView, mfAspect, mfNear, mfFar, mfInterEyeAngle, mfRelativeEyeDisplacement);
    markChanged();
}

void PerspectiveCamera::update(int32_t width, int32_t) {
    const Matrix4 matrix = getMatrix();
    mEye = matrix[3];
    // The 0 places the window as directions from the eye, without the transformer's translation;
    // generatePacket() adds the eye itself.
    mPlaced = PlacedWindow(mWindow, mfNear, 0, matrix);
    mUnitRight = normalize(mPlaced.mRight);
    mUnitUp = normalize(mPlaced.mUp);
    mfPixelWidth = length(mPlaced.mRight) / static_cast<float>(std::max(width, 1));
    updateLensTerms();
}

// A focus ratio of 0 marks the pinhole, and generatePacket() returns on it before
// generateLensRays() can divide by it. A focus distance of 5 and a near distance of 0.1 give 50.
void PerspectiveCamera::updateLensTerms() {
    // Without a focus distance the camera is a plain pinhole.
    mfFocusRatio = mfFocusDistance > 0 && mfNear > 0 ? mfFocusDistance / mfNear : 0;
    mfLensRadius = mfFocusRatio > 0 ? mfFocusDistance * 0.5f * mfFocalBlur : 0;
    mfFixedShift = mfFocusRatio > 0 ? convergingShift(mfRelativeEyeDisplacement) : 0;
    // Done here, as part of update(), because the render threads later only read the sampler.
    if (mfLensRadius != 0) prepareAperture();
}

// The middle of the window as seen from the eye, the same for every point and not normalized.
float4 PerspectiveCamera::viewDirection(const float4&) const { return mPlaced.at(0.5f, 0.5f); }

// How far the eye moves for an angle seen from the focus.
float PerspectiveCamera::convergingShift(float eyeOffset) const {
    // The angle is the one between the eyes at -1 and 1, so each takes half: 2 degrees, an offset
    // of 1 and a focus distance of 5 give tan(1 degree) * 5, about 0.087.
    return std::tan(mfInterEyeAngle * 0.5f * eyeOffset * kRadians) * mfFocusDistance;
}

void PerspectiveCamera::generatePacket(RayPacket4* packet, RenderContext&, float eyeOffset) const {
    // A direction reaches from the eye to the near plane, so a footprint that is one pixel wide
    // there grows by the same width with each further length of the direction.
    packet->mFootprintBase = packet->mFootprintSpread = float4(mfPixelWidth);
    for (int axis = 0; axis < 3; ++axis) {
        packet->mDirection[axis] = mPlaced.component(axis, packet->mFilmX, packet->mFilmY);
        packet->mEyePoint[axis] = float4(mEye[axis]);
        packet->mOrigin[axis] = packet->mEyePoint[axis] + packet->mDirection[axis];
    }
    packet->mDirection[3] = float4(0.0f);
    packet->mEyePoint[3] = float4(1.0f);
    if (mfFocusRatio == 0) return;
    // The angle's shift depends on the focus distance, while the parallax is a plain distance
    // between the outermost eyes. The fixed shift moves all views alike.
    const float shift = convergingShift(eyeOffset) + mfFixedShift + mfParallax * 0.5f * eyeOffset;
    if (mfLensRadius != 0 || shift != 0) generateLensRays(packet, shift);
}

// Moves the start of each ray across the lens, and rotates the ray so that it still passes through
// its point at the focus distance.
void PerspectiveCamera::generateLensRays(RayPacket4* packet, float shift) const {
    // The eye's shift applies to all four rays; the place on the lens is added for each ray
    // separately.
    float4 right(shift);
    float4 up(0.0f);
    if (mfLensRadius != 0) {
        for (uint32_t ray = 0; ray < 4; ++ray) {
            const float2 uv = mLensSamples.sample2DForPacket(*packet, ray);
            const float2 place = lensOffset(uv.x, uv.y);
            right[ray] += place.x * mfLensRadius;
            up[ray] = place.y * mfLensRadius;
        }
    }
    packet->mFootprintSpread = float4(mfPixelWidth * mfFocusRatio); // directions are longer now
    for (int axis = 0; axis < 3; ++axis) {
        const float4 moved = right * mUnitRight[axis] + up * mUnitUp[axis];
        // The old direction times the ratio ends at the focus point. Since the start moves by the
        // same amount that is subtracted here, start plus direction still ends there, and views
        // and lens samples agree at that distance.
        packet->mDirection[axis] = packet->mDirection[axis] * mfFocusRatio - moved;
        packet->mEyePoint[axis] += moved;
        // Uses the eye point already moved above. The movement is parallel to the window, so
        // dividing the direction by the ratio puts the origin back on the near plane.
        packet->mOrigin[axis] =
            packet->mEyePoint[axis] + packet->mDirection[axis] * (1 / mfFocusRatio);
    }
}

} // namespace ZYN
