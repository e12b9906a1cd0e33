// The cross-section plane of the render state.
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelViewMatrices.h"
#include "records/QelRenderState.h"

namespace {

// The plane's rotation from the x-y plane. None for an unknown alignment.
std::optional<QelSSEMatrix> CrossSectionRotation(const QelClipPlaneSettings& clipPlane) {
    constexpr float kPi = std::numbers::pi_v<float>, kHalfPi = kPi / 2;
    const float tiltA = QelDegToRad(clipPlane.tiltA), tiltB = QelDegToRad(clipPlane.tiltB);
    const bool flip = clipPlane.flip;
    switch (clipPlane.alignment) {
        case 0: // the one alignment that turns by half the angles
            return RotationZ(tiltB / 2) * RotationY(tiltA / 2) *
                   RotationY(flip ? -kHalfPi : kHalfPi) * RotationZ(-kHalfPi);
        case 1:
            return RotationZ(tiltB) * RotationX(tiltA) * RotationX(flip ? kHalfPi : -kHalfPi);
        case 2:
            return RotationY(tiltB) * RotationX(tiltA) * RotationX(flip ? kPi : 0) * RotationZ(kPi);
        default:
            return std::nullopt;
    }
}

} // namespace

std::optional<QelCrossSection> QelComputeCrossSection(const QelClipPlaneSettings& clipPlane,
                                                      const QelBoundingBox9& box) {
    const std::optional<QelSSEMatrix> rotation = CrossSectionRotation(clipPlane);
    if (!QEL_ASSERT(rotation.has_value(), "The cross-section has an unknown alignment",
                    clipPlane.alignment))
        return std::nullopt;

    QelCrossSection section;
    section.rotation = *rotation;
    const QelVector3 centre = {(box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2,
                               (box.zMin + box.zMax) / 2};
    section.matrix = Translation(centre + QelCrossSectionOffset(box, clipPlane)) * *rotation;

    const float half = Length(Extent(box)) / 2;
    section.corners = {
        section.matrix * float4(-half, half, 0, 1), section.matrix * float4(half, half, 0, 1),
        section.matrix * float4(half, -half, 0, 1), section.matrix * float4(-half, -half, 0, 1)};
    section.plane = PlaneThrough(section.corners[0], section.corners[1], section.corners[2])
                        .value_or(float4(0.0f));
    return section;
}

QelVector3 QelCrossSectionDirection(const QelClipPlaneSettings& clipPlane) {
    constexpr float kRadius = 10;
    const auto turnsPastSide = [](float degrees) {
        return std::fabs(degrees) > 90 && std::fabs(degrees) < 180;
    };
    const int mode = clipPlane.alignment; // the axis that the plane moves along
    const bool pastA = turnsPastSide(clipPlane.tiltA), pastB = turnsPastSide(clipPlane.tiltB);

    QelVector3 offset = {0, 0, 0};
    if (mode <= 2) {
        const float v = kRadius * std::sin(QelDegToRad(clipPlane.tiltB));
        const float w = kRadius * std::sin(QelDegToRad(clipPlane.tiltA));
        const float rest = kRadius * kRadius - (v * v + w * w);
        const float height = rest > 0 ? std::sqrt(rest) : 0;
        offset[mode == 0 ? 1 : 0] = (mode == 1) != pastA ? -v : v;
        offset[mode == 2 ? 1 : 2] = (mode != 1) != pastB ? -w : w;
        offset[mode] = pastA || pastB ? -height : height;
    }
    QEL_ASSERT(Length(offset) > 0, "The cross-section's offset has no direction");
    return Normalized(offset);
}

QelVector3 QelCrossSectionOffset(const QelBoundingBox9& box,
                                 const QelClipPlaneSettings& clipPlane) {
    return Length(Extent(box)) * clipPlane.offsetPercent / 200 *
           QelCrossSectionDirection(clipPlane);
}

float QelCrossSectionOffsetPercent(const QelBoundingBox9& box,
                                   const QelClipPlaneSettings& clipPlane,
                                   const QelVector3& offset) {
    constexpr float kNoTilt = 1e-6f;
    const int mode = clipPlane.alignment;
    const QelVector3 direction = QelCrossSectionDirection(clipPlane);
    int axis = clipPlane.tiltA != 0 ? (mode == 2 ? 1 : 2) : (mode == 0 ? 1 : 0);
    if (std::fabs(direction[axis]) < kNoTilt) axis = DominantAxis(ToDirection(direction));

    const float whole = direction[axis] * Length(Extent(box));
    return whole == 0 ? 0 : offset[axis] / whole * 200;
}
