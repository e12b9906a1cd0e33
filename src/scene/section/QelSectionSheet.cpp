#include "scene/section/QelSectionSheet.h"

#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelViewMatrices.h"

namespace {

// The sheet follows the scene along the direction in which the host moves the plane. If that
// direction lies in the plane, the nearest point is used.
QelVector3 MiddleOfSheet(const float4& plane, const QelVector3& direction,
                         const QelVector3& sceneCentre) {
    const float4 centre = ToPoint(sceneCentre), way = ToDirection(direction);
    const std::optional<float> distance = IntersectRayWithPlane(centre, way, plane);
    return ToVector3(distance ? centre + *distance * way
                              : centre - DistanceFrom(plane, centre) * NormalOf(plane));
}

} // namespace

std::optional<std::array<QelVector3, 4>> QelGetSectionSheet(const QelRenderState& state,
                                                            const QelBoundingBox9& sceneBox) {
    if (!state.clipPlane.enabled) return std::nullopt;
    const auto section = QelComputeCrossSection(state.clipPlane, state.initialBoundingBox);
    if (!section || !(Dot3(section->plane, section->plane) > 0)) return std::nullopt;

    const QelVector3 middle =
        MiddleOfSheet(section->plane, QelCrossSectionDirection(state.clipPlane), Centre(sceneBox));
    const float half = Length(Extent(sceneBox)) / 2;
    std::array<QelVector3, 4> corners = {
        {{-half, half, 0}, {half, half, 0}, {half, -half, 0}, {-half, -half, 0}}};
    for (QelVector3& corner : corners)
        corner = middle + TransformDirection(section->rotation, corner);
    return corners;
}
