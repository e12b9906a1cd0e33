#include "scene/frame/QelGroundPlaneFrame.h"

#include "base/QelAssert.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"

namespace {

QelSSEMatrix GetWorldToPlane(const QelBoundingBox9& plane, bool zUp, const float4& normal) {
    const float across = plane.xMax - plane.xMin;
    const float4 along =
        zUp ? float4(0, plane.yMax - plane.yMin, 0, 0) : float4(0, 0, plane.zMax - plane.zMin, 0);
    const QelSSEMatrix planeToWorld = {{float4(across, 0, 0, 0), along, normal * across,
                                        float4(plane.xMin, plane.yMin, plane.zMin, 1)}};
    const std::optional<QelSSEMatrix> worldToPlane = Inverse(planeToWorld);
    QEL_ASSERT(worldToPlane.has_value(),
               "ERROR: Y-up/Z-up ground plane inconsistency, ground plane must be regenerated");
    return worldToPlane.value_or(QelSSEMatrix::Identity());
}

} // namespace

QelGroundPlaneFrame QelGetGroundPlaneFrame(const QelBoundRecord& bound) {
    const QelBoundingBox9& box = bound.state->initialBoundingBox;
    const bool zUp = bound.scene && bound.scene->upAxis == kQelZUp;
    QelGroundPlaneFrame frame;
    frame.point = zUp ? float4(box.xCentre, box.yCentre, box.zMin, 1)
                      : float4(box.xCentre, box.yMin, box.zCentre, 1);
    frame.normal = zUp ? float4(0, 0, 1, 0) : float4(0, 1, 0, 0);
    if (bound.groundPlane)
        frame.worldToPlane =
            GetWorldToPlane(bound.groundPlane->untransformedBBox, zUp, frame.normal);
    return frame;
}
