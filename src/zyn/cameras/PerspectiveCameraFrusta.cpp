// The frustum of an image region's rays, including those that start on a lens.
#include "zyn/cameras/PacketFrustum4.h"
#include "zyn/cameras/PerspectiveCamera.h"
#include "zyn/ray/Frustum.h"

namespace ZYN {

// Whether the image is mirrored, which reverses the order of its corners.
bool PerspectiveCamera::isMirrored() const {
    const Matrix4 matrix = getMatrix();
    const bool mirrors = Dot3(Cross(matrix[0], matrix[1]), matrix[2]) < 0;
    // An upside-down window and a mirroring matrix each reverse the corners, so together they
    // cancel out: bottom 0.5 above top -0.5 under a mirroring matrix gives false.
    return (mWindow.mfBottom > mWindow.mfTop) != mirrors;
}

// What the eye's place beside the middle takes from each direction.
float4 PerspectiveCamera::eyeShift() const {
    // Following a direction for mfFocusRatio lengths gives the shift back, so the views still meet
    // at the focus: with shift 0.1 and ratio 5 a direction loses 0.02, and 5 * 0.02 is 0.1. The
    // test also keeps a camera that can't focus from dividing by its ratio of 0.
    return mfFixedShift != 0 ? mUnitRight * (mfFixedShift / mfFocusRatio) : float4(0.0f);
}

void PerspectiveCamera::lensCorners(const float4& filmX, const float4& filmY, float width,
                                    float4 out[4]) const {
    // Corner 0 moves left and down, 1 right and down, 2 right and up, 3 left and up. filmX and
    // filmY must list the region's corners in this order.
    const float4 outwards[] = {-mUnitRight - mUnitUp, mUnitRight - mUnitUp, mUnitRight + mUnitUp,
                               mUnitUp - mUnitRight};
    for (int i = 0; i < 4; ++i)
        out[i] = mPlaced.at(filmX[i], filmY[i]) - eyeShift() + outwards[i] * width;
}

void PerspectiveCamera::buildPacketFrustum(const float4& filmX, const float4& filmY,
                                           PacketFrustum4* out) const {
    if (hasSharpFocus()) {
        float4 directions[3];
        for (int axis = 0; axis < 3; ++axis)
            directions[axis] = mPlaced.component(axis, filmX, filmY) - float4(eyeShift()[axis]);
        out->build(lensCentre(), directions, isMirrored(), 0);
        return;
    }
    float4 corners[4], points[4], normals[4];
    lensCorners(filmX, filmY, mfLensRadius / mfFocusRatio, corners);
    for (int i = 0; i < 4; ++i) {
        points[i] = lensCentre();
        normals[i] = Cross(corners[i], corners[(i + 1) % 4]);
    }
    out->build(points, normals, isMirrored(), mfLensRadius);
}

void PerspectiveCamera::buildFrustum(const float4& filmX, const float4& filmY, Frustum* out,
                                     const BBox& sceneBounds) const {
    const bool mirrored = isMirrored();
    float4 corners[4];
    if (hasSharpFocus()) {
        for (int i = 0; i < 4; ++i) {
            // A mirrored image takes its corners in the order 0, 3, 2, 1, which restores the
            // winding without changing the first corner.
            const int corner = mirrored ? (4 - i) % 4 : i;
            corners[i] = mPlaced.at(filmX[corner], filmY[corner]) - eyeShift();
        }
        out->build(lensCentre(), corners);
        return;
    }
    lensCorners(filmX, filmY, mfLensRadius / mfFocusRatio, corners);
    // The signs must come from the corners at full lens width, which bound all ray directions. The
    // narrower corners below could claim a sign that some rays don't share.
    out->setRaySignMask(Frustum::sharedSigns(corners));

    // Behind the focus the rays spread again, up to the end of the scene.
    const float4 axis = normalize(viewDirection(mEye));
    float farthest = -kBigValuef;
    for (int i = 0; i < 8; ++i) {
        const float4 corner((i & 1 ? sceneBounds.mvMax : sceneBounds.mvMin).x,
                            (i & 2 ? sceneBounds.mvMax : sceneBounds.mvMin).y,
                            (i & 4 ? sceneBounds.mvMax : sceneBounds.mvMin).z, 1);
        farthest = std::max(farthest, Dot3(corner - mEye, axis));
    }
    // A lens ray strays from the central one by radius * (distance / focus - 1) behind the focus.
    // With the focus at 4 and the scene's end at 10 that is 1.5 radii, and a share of 0.6 widens
    // the corners by just as much there: 0.6 * 10 / 4. A scene that ends before the focus keeps
    // the full width.
    const float share = farthest > mfFocusDistance ? (farthest - mfFocusDistance) / farthest : 1;
    lensCorners(filmX, filmY, share * mfLensRadius / mfFocusRatio, corners);

    float4 sum(0.0f);
    for (float4& corner : corners) {
        corner = normalize(corner);
        sum += corner;
    }
    out->mCentralDirection = sum * 0.25f;
    for (int i = 0; i < 4; ++i) {
        // Here the corners keep their order, so a mirrored image needs its normals turned round
        // instead.
        const float4 normal = Cross(corners[i], corners[(i + 1) % 4]) * (mirrored ? -1.0f : 1.0f);
        out->addPlane(lensCentre() + normal * mfLensRadius, normal);
    }
}

} // namespace ZYN
