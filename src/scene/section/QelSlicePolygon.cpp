#include "scene/section/QelSlicePolygon.h"

#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"

namespace {

// A square that extends beyond the box on all sides.
QelSlicePolygon SquareAround(const QelBoundingBox9& box, const float4& plane) {
    const QelVector3 normal = {plane.x, plane.y, plane.z};
    const QelVector3 centre = {(box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2,
                               (box.zMin + box.zMax) / 2};
    const float squaredLength = Dot(normal, normal);
    if (!(squaredLength > 0)) return {};
    const QelVector3 middle = centre - normal * ((Dot(normal, centre) + plane.w) / squaredLength);
    const float reach = Length(Extent(box));
    const auto [x, y] = PerpendicularBasis(normal);
    QelSlicePolygon square;
    for (const auto& [across, up] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
        square.Add(middle + x * (float(across) * reach) + y * (float(up) * reach));
    return square;
}

} // namespace

QelSlicePolygon QelClipToPlane(const QelSlicePolygon& polygon, const float4& plane) {
    const std::span<const QelVector3> points = polygon.Points();
    QelSlicePolygon inside;
    for (size_t i = 0; i < points.size(); ++i) {
        const QelVector3 &from = points[i], &to = points[(i + 1) % points.size()];
        const float start = Dot4(plane, ToPoint(from)), end = Dot4(plane, ToPoint(to));
        if (start >= 0) inside.Add(from);
        // An end on the plane is already a corner.
        if ((start > 0 && end < 0) || (start < 0 && end > 0))
            inside.Add(Lerp(from, to, start / (start - end)));
    }
    return inside.Points().size() < 3 ? QelSlicePolygon() : inside;
}

QelSlicePolygon QelSliceBox(const QelBoundingBox9& box, const float4& plane) {
    const float4 sides[] = {{1, 0, 0, -box.xMin}, {-1, 0, 0, box.xMax}, {0, 1, 0, -box.yMin},
                            {0, -1, 0, box.yMax}, {0, 0, 1, -box.zMin}, {0, 0, -1, box.zMax}};
    QelSlicePolygon slice = SquareAround(box, plane);
    for (const float4& side : sides)
        slice = QelClipToPlane(slice, side);
    return slice;
}
