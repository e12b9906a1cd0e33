#include "math/shapes/QelFrustum.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/QelAssert.h"
#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "math/matrix/QelViewMatrices.h"
#include "math/shapes/QelPlaneIntersection.h"
#include "math/shapes/QelTriangulator.h"

namespace {

// The edges as pairs of corner indices.
constexpr uint8_t kEdges[12][2] = {{0, 2}, {2, 3}, {3, 1}, {1, 0}, {4, 6}, {6, 7},
                                   {7, 5}, {5, 4}, {0, 4}, {2, 6}, {3, 7}, {1, 5}};

// Three corners of each side, in the order of QelFrustum::Side, and one that lies opposite.
constexpr struct {
    uint8_t corners[3];
    uint8_t inside;
} kSides[QelFrustum::kSideCount] = {
    {{0, 1, 2}, 4}, {{4, 5, 6}, 0}, {{2, 3, 6}, 0}, {{0, 1, 4}, 2}, {{0, 2, 4}, 1}, {{1, 3, 5}, 0},
};

} // namespace

QelFrustum::QelFrustum() : planes{} {
    std::fill(std::begin(corners), std::end(corners), float4(0.0f));
    std::fill(std::begin(edges), std::end(edges), float4(0.0f));
    std::fill(std::begin(fPlanes), std::end(fPlanes), float4(0.0f));
}

QelFrustum::QelFrustum(const QelVector3 points[8]) : QelFrustum() { SetFromCorners3(points); }

QelFrustum::QelFrustum(const QelFrustum& other) { *this = other; }

QelFrustum& QelFrustum::operator=(const QelFrustum& other) {
    std::copy(std::begin(other.corners), std::end(other.corners), corners);
    std::copy(std::begin(other.edges), std::end(other.edges), edges);
    std::copy(std::begin(other.fPlanes), std::end(other.fPlanes), fPlanes);
    for (int side = 0; side < kSideCount; ++side)
        planes[side] = other.planes[side] ? &fPlanes[side] : nullptr;
    return *this;
}

bool QelFrustum::SetFromCorners(const float4 points[8]) {
    std::fill(std::begin(planes), std::end(planes), nullptr);
    std::copy_n(points, 8, corners);
    for (int side = 0; side < kSideCount; ++side) {
        const auto& [face, inside] = kSides[side];
        fPlanes[side] =
            QelFrustumPlaneFromPoints(corners[face[0]], corners[face[1]], corners[face[2]]);
        if (!QelOrientPlaneTowards(corners[inside], &fPlanes[side])) return false;
    }

    for (int side = 0; side < kSideCount; ++side)
        planes[side] = &fPlanes[side];
    for (size_t i = 0; i < std::size(kEdges); ++i) {
        edges[2 * i] = corners[kEdges[i][0]];
        edges[2 * i + 1] = corners[kEdges[i][1]];
    }
    return true;
}

bool QelFrustum::SetFromCorners3(const QelVector3 points[8]) {
    float4 wide[8];
    for (int i = 0; i < 8; ++i)
        wide[i] = float4(points[i].x, points[i].y, points[i].z, 1);
    return SetFromCorners(wide);
}

bool QelFrustum::SetFromBoundingBox9(const QelBoundingBox9& box) {
    QelSSEBoundingBox wide;
    wide.SetFromBBox9(box);
    return SetFromCorners(wide.corners);
}

float4 QelFrustum::GetCorner(unsigned x, unsigned y, unsigned z) const {
    if (x > 1 || y > 1 || z > 1) {
        QEL_ASSERT(false, "Bad Frustum Point Index!\n");
        return float4(0.0f);
    }
    return corners[x + 2 * y + 4 * z];
}

float4 QelFrustum::GetCenter() const {
    float4 sum(0.0f);
    for (const float4& corner : corners)
        sum += corner;
    return sum * 0.125f;
}

void QelFrustum::ClipBox(QelSSEBoundingBox* out, const QelSSEBoundingBox& source) const {
    QelSSEBoundingBox clipped = source;
    *out = source;
    for (const float4* plane : planes) {
        if (!plane) return;
        // An empty box has corners as well, and the next plane would make a huge box of them.
        if (!clipped.IsValid()) break;
        clipped.UpdateCorners();
        clipped.ClipAgainstPlane(*plane);
    }
    *out = clipped;
}

bool QelFrustum::SliceWithPlane(const float4& planePoint, const float4& planeNormal,
                                float4* triangles, int* triangleCount, int capacity,
                                float4* centroid) const {
    constexpr int kMaxHits = 32;
    if (!triangles || !triangleCount || capacity < 6) return false;

    float4 hits[kMaxHits];
    int hitCount = 0;
    for (size_t i = 0; i < std::size(edges); i += 2) {
        float4 hit;
        if (!QelIntersectSegmentWithPlane(planePoint, planeNormal, edges[i], edges[i + 1], &hit))
            continue;
        if (hitCount + 1 >= std::min(capacity, kMaxHits)) return false;
        hits[hitCount++] = hit;
    }

    *triangleCount = 0;
    if (hitCount < 3) return true;
    if (hitCount == 3) {
        std::copy_n(hits, 3, triangles);
        *triangleCount = 1;
        return true;
    }

    if (centroid) {
        float4 sum(0.0f);
        for (int i = 0; i < hitCount; ++i)
            sum += hits[i];
        *centroid = sum * (1.0f / static_cast<float>(hitCount));
    }
    return QelTriangulatePlanarPolygon(hits, hitCount, QelDominantAxisCode(planeNormal), triangles,
                                       triangleCount, capacity);
}

int QelFrustum::IntersectRay(float4* hit, const float4& origin, const float4& direction) const {
    int nearest = -1;
    float nearestDistance = 1e20f; // squared
    for (int side = 0; side < kSideCount; ++side) {
        if (!planes[side]) return -1;
        float4 planePoint, planeNormal, candidate;
        if (!QelSSEPlanePointNormal(&planePoint, &planeNormal, *planes[side]) ||
            !QelIntersectRayWithPlane(planePoint, planeNormal, origin, direction, &candidate,
                                      false))
            continue;
        const float4 way = candidate - origin;
        const float distance = Dot3(way, way);
        if (distance >= nearestDistance) continue;
        nearestDistance = distance;
        nearest = side;
        *hit = candidate;
    }
    if (nearest < 0)
        QelAssertFailed(QEL_SOURCE_POSITION, "[ minPointID!=-1 ]",
                        "Frustum ray did not hit any planes? Weirdness. -Vosk");
    return nearest;
}

bool MakeFrustum(QelFrustum* frustum, const QelSSEMatrix& modelViewProjection,
                 const float* window) {
    constexpr float kSmallestWindow = 1e-20f;
    constexpr float kWholeView[4] = {0, 0, 1, 1};

    // The view volume becomes the unit cube.
    QelSSEMatrix toUnitCube = QelSSEMatrix::Scaling(0.5f, 0.5f, 0.5f);
    toUnitCube.columns[3] = float4(0.5f, 0.5f, 0.5f, 1);
    QelSSEMatrix fromUnitCube;
    if (!QelSSEMatrixInvert(toUnitCube * modelViewProjection, &fromUnitCube, 1e-12f)) {
        QelLogPrint("ERROR: MakeFrustum() MVP matrix is not invertable! MATRIX in question:\n");
        QelLogMatrix(modelViewProjection.Data());
        return false;
    }
    for (int i = 0; i < 16; ++i)
        if (QEL_BAD_FLOAT(fromUnitCube[i])) return false;

    const float* range = window ? window : kWholeView;
    if (!(std::fabs(range[0] - range[2]) >= kSmallestWindow) ||
        !(std::fabs(range[1] - range[3]) >= kSmallestWindow))
        return false;

    float4 corners[8];
    for (int i = 0; i < 8; ++i) {
        const float4 corner = fromUnitCube * float4(range[i & 1 ? 2 : 0], range[i & 2 ? 3 : 1],
                                                    i & 4 ? 1.0f : 0.0f, 1);
        if (QEL_BAD_FLOAT(corner.w) || corner.w <= 0) return false;
        corners[i] = corner / float4(corner.w);
        corners[i].w = 1;
        if (QEL_BAD_FLOAT(corners[i].x) || QEL_BAD_FLOAT(corners[i].y) ||
            QEL_BAD_FLOAT(corners[i].z))
            return false;
    }

    QelFrustum built;
    if (!built.SetFromCorners(corners)) return false;
    *frustum = built;
    return true;
}

float4 QelFrustumPlaneFromPoints(const float4& p0, const float4& p1, const float4& p2) {
    double along1[3], along2[3];
    for (int axis = 0; axis < 3; ++axis) {
        along1[axis] = double(p1[axis]) - p0[axis];
        along2[axis] = double(p2[axis]) - p0[axis];
    }
    const double a = along1[1] * along2[2] - along1[2] * along2[1];
    const double b = along1[2] * along2[0] - along1[0] * along2[2];
    const double c = along1[0] * along2[1] - along1[1] * along2[0];
    const double length = std::sqrt(a * a + b * b + c * c);
    if (!(length > 0)) {
        QEL_ASSERT(false, "Cannot Make a Plane out of those points! -Vosk");
        return float4(0.0f);
    }
    return float4(static_cast<float>(a / length), static_cast<float>(b / length),
                  static_cast<float>(c / length),
                  static_cast<float>(-(a * p0.x + b * p0.y + c * p0.z) / length));
}

bool QelOrientPlaneTowards(const float4& point, float4* plane) {
    constexpr float kInPlane = 1e-12f;
    const float distance = QelPlaneDistance(*plane, point);
    if (!(std::fabs(distance) >= kInPlane)) {
        QEL_ASSERT(false, "Point lies inside the plane");
        return false;
    }
    if (distance < 0) *plane = -*plane;
    return true;
}

float QelPlaneDistance(const float4& plane, const float4& iPoint) {
    QEL_ASSERT(iPoint.w == 1.0f, "BAD POINT gml OBJECT! -Vosk");
    return Dot4(plane, iPoint);
}

int QelDominantAxisCode(const float4& normal) {
    const float x = std::fabs(normal.x), y = std::fabs(normal.y), z = std::fabs(normal.z);
    if (x >= y && x >= z) return -1;
    return y >= x && y >= z ? 0 : 1;
}

void QelComputeFrustumSkew(float eyeOffset, float convergence, float nearDistance, float width,
                           float* x0, float* x1) {
    const float halfWidth = width * convergence / (2 * nearDistance); // at the convergence distance
    const float oNewX0 = -((halfWidth + eyeOffset) / convergence) * nearDistance;
    const float oNewX1 = -((eyeOffset - halfWidth) / convergence) * nearDistance;
    QEL_ASSERT(!QEL_BAD_FLOAT(oNewX0), "Bad Frustum Skew X0 Boundary!");
    QEL_ASSERT(!QEL_BAD_FLOAT(oNewX1), "Bad Frustum Skew X1 Boundary!");
    *x0 = oNewX0;
    *x1 = oNewX1;
}
