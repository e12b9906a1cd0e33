/*
 * Starts each ray at its own place in a window and gives all of them one direction. update()
 * places the window in the world and derives the direction and the pixel width, which
 * generatePacket() and buildFrustum() then only read, so it has to run after a change of window or
 * transformer.
 */
#include "zyn/cameras/OrthographicCamera.h"

#include <algorithm>
#include <utility>

#include "zyn/ray/Frustum.h"
#include "zyn/ray/RayPacket4.h"

namespace ZYN {

OrthographicCamera::OrthographicCamera() {
    addFloatParameter("Parallax", &mfParallax);
    addIntParameter("Horizontal Views", &mnHorizontalViews);
    addBoolParameter("Render anaglyph stereo", &mbAnaglyph);
    addIntParameter("Current Horizontal View", &mnCurrentHorizontalView);
}

void OrthographicCamera::set(float left, float right, float bottom, float top, float nearPlane,
                             float farPlane) {
    mWindow = {left, right, bottom, top};
    mfNear = nearPlane;
    mfFar = farPlane;
    markChanged();
}

void OrthographicCamera::update(int32_t width, int32_t) {
    // The 1 places the window as points, so the transformer's translation counts: rays start
    // directly on it, with no eye to add.
    mPlaced = PlacedWindow(mWindow, mfNear, 1, getMatrix());
    mUnitRight = normalize(mPlaced.mRight);
    mfPixelWidth = length(mPlaced.mRight) / static_cast<float>(std::max(width, 1));

    // The camera's -z axis as the normal of its window, which stays perpendicular if the window is
    // skewed.
    const Matrix4 inverse = getInverse();
    // These are the z components of the inverse's first three columns, thus its third row, which
    // is how a normal is transformed. A uniform scale of 2 gives a direction of length 0.5.
    mDirection = {-inverse[0].z, -inverse[1].z, -inverse[2].z, 0};
}

void OrthographicCamera::generatePacket(RayPacket4* packet, RenderContext&, float eyeOffset) const {
    // The outermost eyes, at -1 and 1, each move by half the parallax, in world units because
    // mUnitRight has the length 1.
    const float4 moved = mUnitRight * (mfParallax * 0.5f * eyeOffset);
    for (int axis = 0; axis < 3; ++axis) {
        packet->mOrigin[axis] =
            mPlaced.component(axis, packet->mFilmX, packet->mFilmY) + float4(moved[axis]);
        // Parallel rays meet in no eye, so the row for the eye point carries the direction
        // instead.
        packet->mDirection[axis] = packet->mEyePoint[axis] = float4(mDirection[axis]);
    }
    packet->mFootprintBase = float4(mfPixelWidth);
    packet->mFootprintSpread = float4(0.0f);
}

void OrthographicCamera::buildFrustum(const float4& filmX, const float4& filmY, Frustum* out,
                                      const BBox&) const {
    float4 corners[4];
    for (int i = 0; i < 4; ++i)
        corners[i] = mPlaced.at(filmX[i], filmY[i]);
    // A window with its bottom above its top reverses the order of the corners. Exchanging two
    // opposite ones restores it, so the cross products below keep pointing to the same side.
    if (mWindow.mfBottom > mWindow.mfTop) std::swap(corners[1], corners[3]);

    out->setRaySignMask(Frustum::signsOf(mDirection));
    out->mCentralDirection = normalize(mDirection);
    out->mnPlanes = 0;
    for (int i = 0; i < 4; ++i) {
        // Each plane holds one edge of the window and the common direction of the rays.
        const float4 edge = normalize(corners[(i + 1) % 4] - corners[i]);
        out->addPlane(corners[i], normalize(Cross(mDirection, edge)));
    }
}

} // namespace ZYN
