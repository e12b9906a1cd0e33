#include "math/shapes/QelFrustum.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "math/shapes/QelPlane.h"
#include "math/shapes/QelTriangulator.h"

namespace {

// Three corners of each side, in the order of QelFrustum::Side, and one on the opposite side.
constexpr struct {
    uint8_t corners[3];
    uint8_t inside;
} kSides[QelFrustum::kSideCount] = {
    {{0, 1, 2}, 4}, {{4, 5, 6}, 0}, {{2, 3, 6}, 0}, {{0, 1, 4}, 2}, {{0, 2, 4}, 1}, {{1, 3, 5}, 0},
};

} // namespace

std::optional<QelFrustum> QelFrustum::FromCorners(const float4 corners[8]) {
    QelFrustum frustum;
    std::copy_n(corners, 8, frustum.fCorners);
    for (int side = 0; side < kSideCount; ++side) {
        const auto& [face, inside] = kSides[side];
        const std::optional<float4> plane =
            PlaneThrough(corners[face[0]], corners[face[1]], corners[face[2]]);
        if (!plane) return std::nullopt;
        const float distance = DistanceFrom(*plane, corners[inside]);
        if (distance == 0 || std::isnan(distance)) return std::nullopt;
        frustum.fPlanes[side] = distance < 0 ? -*plane : *plane;
    }
    return frustum;
}

std::optional<QelFrustum> QelFrustum::FromBox(const QelBoundingBox9& box) {
    const QelSSEBoundingBox wide(box);
    float4 corners[8];
    for (int i = 0; i < 8; ++i)
        corners[i] = wide.Corner(i);
    return FromCorners(corners);
}

float4 QelFrustum::Centre() const {
    float4 sum(0.0f);
    for (const float4& corner : fCorners)
        sum += corner;
    return sum * 0.125f;
}

QelSSEBoundingBox QelFrustum::ClipBox(const QelSSEBoundingBox& box) const {
    QelSSEBoundingBox clipped = box;
    for (const float4& plane : fPlanes) {
        // Even an empty box has corners, and the next plane would turn them into a huge box.
        if (!clipped.IsValid()) break;
        clipped.ClipAgainstPlane(plane);
    }
    return clipped;
}

std::optional<QelSection> QelFrustum::SliceWithPlane(const float4& plane) const {
    // All edges of a corner must agree on which side it is, or a plane through the corner loses it.
    float distances[8];
    for (int i = 0; i < 8; ++i)
        distances[i] = DistanceFrom(plane, fCorners[i]);

    std::vector<float4> hits;
    for (const auto& [start, end] : QelSSEBoundingBox::kEdges) {
        const float d0 = distances[start], d1 = distances[end];
        const bool meets = (d0 <= 0 && d1 >= 0) || (d0 >= 0 && d1 <= 0);
        if (meets && d0 != d1)
            hits.push_back(fCorners[start] + (fCorners[end] - fCorners[start]) * (d0 / (d0 - d1)));
    }

    QelSection section;
    if (hits.size() <= 3) {
        if (hits.size() == 3) section.triangles = std::move(hits);
        return section;
    }
    for (const float4& hit : hits)
        section.centre += hit * (1.0f / static_cast<float>(hits.size()));
    std::optional<std::vector<float4>> triangles =
        QelTriangulatePlanarPolygon(hits, DominantAxis(plane));
    if (!triangles) return std::nullopt;
    section.triangles = std::move(*triangles);
    return section;
}

std::optional<QelFrustum::Hit> QelFrustum::IntersectRay(const float4& origin,
                                                        const float4& direction) const {
    std::optional<Hit> nearest;
    float nearestDistance = INFINITY;
    for (int side = 0; side < kSideCount; ++side) {
        const std::optional<float> t = IntersectRayWithPlane(origin, direction, fPlanes[side]);
        if (!t || !(*t > 0) || *t >= nearestDistance) continue;
        nearestDistance = *t;
        nearest = Hit{Side(side), origin + direction * *t};
    }
    QEL_ASSERT(nearest.has_value(), "The ray misses all sides of the frustum");
    return nearest;
}

std::optional<QelFrustum> MakeFrustum(const QelSSEMatrix& modelViewProjection,
                                      const QelViewWindow& window) {
    const std::optional<QelSSEMatrix> fromClip = Inverse(modelViewProjection);
    if (!fromClip) {
        QelLogPrint("ERROR: MakeFrustum() MVP matrix is not invertable! MATRIX in question:\n");
        QelLogMatrix(modelViewProjection.Data());
        return std::nullopt;
    }

    float4 corners[8];
    for (int i = 0; i < 8; ++i) {
        // The view volume goes from -1 to 1.
        const float x = i & 1 ? window.x1 : window.x0, y = i & 2 ? window.y1 : window.y0;
        const float4 corner = *fromClip * float4(2 * x - 1, 2 * y - 1, i & 4 ? 1.0f : -1.0f, 1);
        if (!(corner.w > 0)) return std::nullopt;
        corners[i] = corner / float4(corner.w);
        if (!std::isfinite(Dot3(corners[i], float4(1.0f)))) return std::nullopt;
        corners[i].w = 1;
    }
    return QelFrustum::FromCorners(corners);
}

std::optional<QelSection> QelSliceBoxWithPlane(const QelBoundingBox9& box, const float4& plane) {
    QelBoundingBox9 grown = box;
    const auto grow = [](float* min, float* max) {
        *min -= (*max - *min) / 2;
        *max += (*max - *min) / 2;
    };
    grow(&grown.xMin, &grown.xMax);
    grow(&grown.yMin, &grown.yMax);
    grow(&grown.zMin, &grown.zMax);
    const std::optional<QelFrustum> frustum = QelFrustum::FromBox(grown);
    return frustum ? frustum->SliceWithPlane(plane) : std::nullopt;
}

QelHorizontalBounds QelComputeFrustumSkew(float eyeOffset, float convergence, float nearDistance,
                                          float width) {
    const float halfWidth = width * convergence / (2 * nearDistance); // at the convergence distance
    const QelHorizontalBounds bounds = {-((halfWidth + eyeOffset) / convergence) * nearDistance,
                                        -((eyeOffset - halfWidth) / convergence) * nearDistance};
    QEL_ASSERT(std::isfinite(bounds.left), "The left edge of the view isn't finite");
    QEL_ASSERT(std::isfinite(bounds.right), "The right edge of the view isn't finite");
    return bounds;
}
