// The cross-section plane of the render state.
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelViewMatrices.h"
#include "math/shapes/QelFrustum.h"
#include "records/QelRenderState.h"

namespace {

constexpr float kHalfPi = 1.5707964f;

struct Extent {
    float4 centre; // a point
    float diagonal;
};

Extent GetExtent(const QelBoundingBox9& box) {
    const float4 min(box.xMin, box.yMin, box.zMin, 1), max(box.xMax, box.yMax, box.zMax, 1);
    return {(min + max) * 0.5f, std::sqrt(Dot4(max - min, max - min))};
}

// The turns of the plane, first to last. False for an unknown alignment.
bool GetCrossSectionTurns(const QelClipPlaneSettings& clipPlane, QelMatrix turns[4]) {
    constexpr float kPi = std::numbers::pi_v<float>;
    const float tiltA = QelDegToRad(clipPlane.tiltA), tiltB = QelDegToRad(clipPlane.tiltB);
    const bool flip = clipPlane.flip;
    switch (clipPlane.alignment) {
        case 0: // the one alignment that turns by half the angles
            QelMatrixRotationZ(&turns[0], -kHalfPi);
            QelMatrixRotationY(&turns[1], flip ? -kHalfPi : kHalfPi);
            QelMatrixRotationY(&turns[2], tiltA / 2);
            QelMatrixRotationZ(&turns[3], tiltB / 2);
            return true;
        case 1:
            QelMatrixIdentity(&turns[0]);
            QelMatrixRotationX(&turns[1], flip ? kHalfPi : -kHalfPi);
            QelMatrixRotationX(&turns[2], tiltA);
            QelMatrixRotationZ(&turns[3], tiltB);
            return true;
        case 2:
            QelMatrixRotationZ(&turns[0], kPi);
            QelMatrixRotationX(&turns[1], flip ? kPi : 0);
            QelMatrixRotationX(&turns[2], tiltA);
            QelMatrixRotationY(&turns[3], tiltB);
            return true;
        default:
            return false;
    }
}

} // namespace

void QelComputeCrossSectionMatrix(float4* plane, float4* corners,
                                  const QelClipPlaneSettings& clipPlane, const QelBoundingBox9& box,
                                  QelSSEMatrix* matrix, QelSSEMatrix* rotation) {
    QelMatrix turns[4];
    if (!GetCrossSectionTurns(clipPlane, turns)) {
        QEL_ASSERT(false, " Bad crossection alignment mode! ");
        *plane = float4(0.0f);
        return;
    }
    QelMatrix turned;
    QelMatrixMultiplyList(&turned, turns[3], turns[2], turns[1], turns[0]);
    QelSSEMatrix frame;
    QelSSEMatrixAssign(&frame, turned);
    if (rotation) *rotation = frame;

    const Extent extent = GetExtent(box);
    QelVector3 offset;
    QelComputeCrossSectionOffsetVector(box, clipPlane, &offset);
    frame.columns[3] = extent.centre + float4(offset.x, offset.y, offset.z, 0);
    if (matrix) *matrix = frame;

    const float half = extent.diagonal / 2;
    const float4 square[4] = {
        {-half, half, 0, 1}, {half, half, 0, 1}, {half, -half, 0, 1}, {-half, -half, 0, 1}};
    float4 placed[4];
    for (int i = 0; i < 4; ++i) {
        placed[i] = frame * square[i];
        if (corners) corners[i] = placed[i];
    }
    if (!QelPlaneFromPoints(plane, placed[0], placed[1], placed[2])) *plane = float4(0.0f);
}

void QelComputeCrossSectionOffset(float4* out, const QelClipPlaneSettings& clipPlane) {
    constexpr float kRadius = 10;
    const auto turnsPastSide = [](float degrees) {
        return std::fabs(degrees) > 90 && std::fabs(degrees) < 180;
    };
    const int mode = clipPlane.alignment; // the axis that the plane moves along
    const bool pastA = turnsPastSide(clipPlane.tiltA), pastB = turnsPastSide(clipPlane.tiltB);

    float4 offset(0.0f);
    if (mode <= 2) {
        const float v = kRadius * std::sin(QelDegToRad(clipPlane.tiltB));
        const float w = kRadius * std::sin(QelDegToRad(clipPlane.tiltA));
        const float rest = kRadius * kRadius - (v * v + w * w);
        const float height = rest > 0 ? std::sqrt(rest) : 0;
        offset[mode == 0 ? 1 : 0] = (mode == 1) != pastA ? -v : v;
        offset[mode == 2 ? 1 : 2] = (mode != 1) != pastB ? -w : w;
        offset[mode] = pastA || pastB ? -height : height;
    }
    const float4 zero(0.0f);
    const bool normalized = QelSSENormalize(offset, out, &zero);
    QEL_ASSERT(normalized, "Cannot normalize offset vector!");
}

void QelComputeCrossSectionOffsetVector(const QelBoundingBox9& box,
                                        const QelClipPlaneSettings& clipPlane, QelVector3* out) {
    float4 direction;
    QelComputeCrossSectionOffset(&direction, clipPlane);
    const float4 offset = direction * (GetExtent(box).diagonal * clipPlane.offsetPercent / 200);
    *out = {offset.x, offset.y, offset.z};
}

float QelCrossSectionOffsetPercent(const QelBoundingBox9& box,
                                   const QelClipPlaneSettings& clipPlane,
                                   const QelVector3& offset) {
    constexpr float kNoTilt = 1e-6f;
    const int mode = clipPlane.alignment;
    float4 direction;
    QelComputeCrossSectionOffset(&direction, clipPlane);
    int axis = clipPlane.tiltA != 0 ? (mode == 2 ? 1 : 2) : (mode == 0 ? 1 : 0);
    if (std::fabs(direction[axis]) < kNoTilt) axis = QelDominantAxisCode(direction) + 1;

    const float whole = direction[axis] * GetExtent(box).diagonal;
    return whole == 0 ? 0 : offset[axis] / whole * 200;
}

bool QelSSEBoxSliceWithPlane(float4* triangles, int* triangleCount, int capacity,
                             const float4& plane, const QelBoundingBox9& box, float4* centroid) {
    QelBoundingBox9 grown = box;
    const auto grow = [](float* min, float* max) {
        *min -= (*max - *min) / 2;
        *max += (*max - *min) / 2;
    };
    grow(&grown.xMin, &grown.xMax);
    grow(&grown.yMin, &grown.yMax);
    grow(&grown.zMin, &grown.zMax);

    QelFrustum frustum;
    float4 point, normal;
    return frustum.SetFromBoundingBox9(grown) && QelSSEPlanePointNormal(&point, &normal, plane) &&
           frustum.SliceWithPlane(point, normal, triangles, triangleCount, capacity, centroid);
}
