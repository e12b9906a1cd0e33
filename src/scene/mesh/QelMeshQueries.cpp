#include "scene/mesh/QelMeshQueries.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/QelVectorDouble.h"
#include "math/matrix/QelMatrix.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

bool HasVertices(const QelMesh& mesh, const uint32_t* vertices) {
    const auto exists = [&](uint32_t vertex) { return QelMeshHasVertex(mesh, vertex); };
    return mesh.vertex && std::all_of(vertices, vertices + 3, exists);
}

// Calls visit(p0, p1, p2) with the first three corners of each face, in the space of the object
// matrix and in double precision, since the sums below cover millions of small faces.
template <class Visit>
void ForEachFace(const QelMesh& mesh, bool transform, const Visit& visit) {
    for (const QelMeshFace& face : QelMeshGetFaces(mesh)) {
        if (face.numPoints < 3 || !face.points || !HasVertices(mesh, face.points)) continue;
        const auto corner = [&](int number) -> QelDouble3 {
            const QelVector3& p = mesh.vertex[face.points[number]];
            return transform && mesh.hasObjectMatrix ? TransformPoint(mesh.objectMatrix, p) : p;
        };
        visit(corner(0), corner(1), corner(2));
    }
}

QelDouble3 Difference(const float4& a, const float4& b) {
    return {double(a.x) - b.x, double(a.y) - b.y, double(a.z) - b.z};
}

// In double precision, since a light may be twenty scene sizes away from a small face.
std::optional<float4> IntersectLine(const float4 corners[3], const float4& origin,
                                    const float4& direction) {
    const QelDouble3 along(direction.x, direction.y, direction.z);
    const QelDouble3 a = Difference(corners[0], origin), b = Difference(corners[1], origin),
                     c = Difference(corners[2], origin);

    // Tells on which side of each edge the line passes.
    const double ab = Dot(along, Cross(a, b));
    const double bc = Dot(along, Cross(b, c));
    const double ca = Dot(along, Cross(c, a));
    const bool isInside = (ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0);
    const double area = ab + bc + ca; // of the triangle, as the line sees it
    if (!isInside || !(std::fabs(area) > 0)) return std::nullopt;

    // The mean of the corners, each weighted by the opposite side.
    const QelDouble3 way = (bc * a + ca * b + ab * c) / area;
    return float4(float(origin.x + way.x), float(origin.y + way.y), float(origin.z + way.z), 1);
}

// The signed solid angle of the triangle seen from the origin.
double SolidAngle(const QelDouble3& a, const QelDouble3& b, const QelDouble3& c) {
    const double la = Length(a), lb = Length(b), lc = Length(c);
    return 2 * std::atan2(Dot(a, Cross(b, c)),
                          la * lb * lc + Dot(a, b) * lc + Dot(a, c) * lb + Dot(b, c) * la);
}

} // namespace

std::optional<float4> QelMeshIntersectRayTriangle(const QelMesh& mesh, int32_t triangle,
                                                  const QelMatrix& matrix, const float4& origin,
                                                  const float4& direction,
                                                  const QelSkinTransformer* skin) {
    if (!mesh.triangle || triangle < 0 || triangle >= mesh.triangles) return std::nullopt;
    const uint32_t* vertices = mesh.triangle + 3 * int64_t(triangle);
    if (!QEL_ASSERT(HasVertices(mesh, vertices), "The triangle has an invalid vertex"))
        return std::nullopt;

    const QelSSEMatrix toScene = matrix;
    float4 corners[3];
    for (int i = 0; i < 3; ++i) {
        float4 corner = ToPoint(mesh.vertex[vertices[i]]);
        if (skin) corner = skin->SkinPoint(corner, int32_t(vertices[i]));
        corner.w = 1;
        corners[i] = toScene * corner;
    }
    return IntersectLine(corners, origin, direction);
}

std::optional<float4> QelMeshIntersectRayNearest(const QelMesh& mesh, const QelMatrix& matrix,
                                                 const float4& origin, const float4& direction,
                                                 const QelSkinTransformer* skin,
                                                 QelRayReach reach) {
    float nearest = 1e15f; // squared; beyond it there is nothing
    std::optional<float4> hit;
    for (int32_t triangle = 0; triangle < mesh.triangles; ++triangle) {
        const auto point =
            QelMeshIntersectRayTriangle(mesh, triangle, matrix, origin, direction, skin);
        if (!point) continue;
        const float4 way = *point - origin;
        if (reach == QelRayReach::Ahead && Dot3(way, direction) <= 0) continue;
        const float distance = Dot3(way, way);
        if (!(distance < nearest)) continue;
        nearest = distance;
        hit = point;
    }
    return hit;
}

std::optional<QelTriangleCorners> QelMeshGetTriangleCorners(const QelMesh& mesh, int32_t triangle,
                                                            const QelMatrix& matrix) {
    if (!QEL_ASSERT(mesh.triangle && triangle >= 0 && triangle < mesh.triangles,
                    "There is no such triangle", triangle))
        return std::nullopt;
    const uint32_t* vertices = mesh.triangle + 3 * int64_t(triangle);
    if (!QEL_ASSERT(HasVertices(mesh, vertices), "The triangle has an invalid vertex"))
        return std::nullopt;
    QelTriangleCorners corners;
    for (int i = 0; i < 3; ++i) {
        QelVector3 p = mesh.vertex[vertices[i]];
        if (mesh.hasObjectMatrix) p = TransformPoint(mesh.objectMatrix, p);
        corners[i] = TransformPoint(matrix, p);
    }
    return corners;
}

bool QelNineFloatsEqual(const QelTriangleCorners& a, const QelTriangleCorners& b,
                        double tolerance) {
    for (int i = 0; i < 9; ++i) {
        if (!(std::fabs(double(a[i / 3][i % 3]) - b[i / 3][i % 3]) <= tolerance)) return false;
    }
    return true;
}

float QelMeshComputeSurfaceArea(const QelMesh& mesh) {
    double area = 0;
    ForEachFace(mesh, true, [&](const QelDouble3& p0, const QelDouble3& p1, const QelDouble3& p2) {
        area += 0.5 * Length(Cross(p1 - p0, p2 - p0));
    });
    return float(area);
}

float QelMeshComputeSignedVolume(const QelMesh& mesh) {
    double volume = 0;
    ForEachFace(mesh, true, [&](const QelDouble3& p0, const QelDouble3& p1, const QelDouble3& p2) {
        volume += Determinant(p0, p1, p2) / 6;
    });
    return float(volume);
}

bool QelMeshIsPointInside(const QelMesh& mesh, const QelVector3& point) {
    QelVector3 local = point;
    if (mesh.hasObjectMatrix) {
        const auto toMesh = Inverse(mesh.objectMatrix);
        if (!toMesh) return false; // a flattened mesh holds nothing
        local = TransformPoint(*toMesh, point);
    }
    const QelDouble3 eye = local;
    double covered = 0; // the whole sphere from inside, nothing from outside
    ForEachFace(mesh, false, [&](const QelDouble3& p0, const QelDouble3& p1, const QelDouble3& p2) {
        covered += SolidAngle(p0 - eye, p1 - eye, p2 - eye);
    });
    return covered > std::numbers::pi;
}
