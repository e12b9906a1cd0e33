#include "scene/mesh/QelMeshQueries.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelVectorDouble.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/shapes/QelPlaneIntersection.h"
#include "scene/skin/QelSkinTransformerScope.h"

namespace {

// `reports`, when given, has the text for each vertex that doesn't exist.
bool HasVertices(const QelMesh& mesh, const uint32_t* vertices,
                 const char* const* reports = nullptr) {
    bool exist = mesh.vertex && mesh.vertices > 0;
    for (int i = 0; i < 3; ++i) {
        if (vertices[i] < uint32_t(mesh.vertices)) continue;
        if (reports) QelAssertFailed(QEL_SOURCE_POSITION, reports[i]);
        exist = false;
    }
    return exist;
}

// Calls visit(p0, p1, p2) with the first three corners of each face, in the space of the object
// matrix and in double precision: the sums below run over millions of small faces.
template <class Visit>
void ForEachFace(const QelMesh& mesh, bool transform, const Visit& visit) {
    for (int32_t i = 0; mesh.face && i < mesh.faces; ++i) {
        const QelMeshFace& face = mesh.face[i];
        if (face.numPoints < 3 || !face.points || !HasVertices(mesh, face.points)) continue;
        double corners[3][3];
        for (int corner = 0; corner < 3; ++corner) {
            QelVector3 p = mesh.vertex[face.points[corner]];
            if (transform && mesh.hasObjectMatrix) QelTransformPointInPlace(mesh.objectMatrix, &p);
            QelVectorSetD(corners[corner], p.x, p.y, p.z);
        }
        visit(corners[0], corners[1], corners[2]);
    }
}

double Dot(const double a[3], const double b[3]) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

void Subtract(const double a[3], const double b[3], double out[3]) {
    for (int axis = 0; axis < 3; ++axis)
        out[axis] = a[axis] - b[axis];
}

void Subtract(const float4& a, const float4& b, double out[3]) {
    for (int axis = 0; axis < 3; ++axis)
        out[axis] = double(a[axis]) - b[axis];
}

// In double precision: a light may stand twenty scenes away from the small face that it lights.
bool IntersectRay(const float4 corners[3], const float4& origin, const float4& direction,
                  float4* hit) {
    const double ray[3] = {direction.x, direction.y, direction.z};
    double a[3], b[3], c[3], cross[3];
    Subtract(corners[0], origin, a);
    Subtract(corners[1], origin, b);
    Subtract(corners[2], origin, c);

    // On which side of each edge the ray passes.
    const double ab = Dot(ray, QelVectorCrossProductD(a, cross, b));
    const double bc = Dot(ray, QelVectorCrossProductD(b, cross, c));
    const double ca = Dot(ray, QelVectorCrossProductD(c, cross, a));
    const bool isInside = (ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0);
    // Together they are the triangle's area as the ray sees it.
    const double area = ab + bc + ca;
    if (!isInside || !(std::fabs(area) > 0)) return false;

    // The hit is the mean of the corners, each with the weight of the opposite side.
    float4 point(0, 0, 0, 1);
    for (int axis = 0; axis < 3; ++axis)
        point[axis] = float(origin[axis] + (bc * a[axis] + ca * b[axis] + ab * c[axis]) / area);
    *hit = point;
    return true;
}

// How much of the view from the origin the triangle covers, as a signed solid angle.
double SolidAngle(const double a[3], const double b[3], const double c[3]) {
    const double la = std::sqrt(QelVectorLengthSquaredD(a));
    const double lb = std::sqrt(QelVectorLengthSquaredD(b));
    const double lc = std::sqrt(QelVectorLengthSquaredD(c));
    double cross[3];
    const double volume = Dot(a, QelVectorCrossProductD(b, cross, c));
    return 2 * std::atan2(volume, la * lb * lc + Dot(a, b) * lc + Dot(a, c) * lb + Dot(b, c) * la);
}

} // namespace

bool QelMeshIntersectRayTriangle(const QelMesh& mesh, int32_t triangle, const QelMatrix& matrix,
                                 const float4& origin, const float4& direction, float4* hit) {
    if (!mesh.triangle || triangle < 0 || triangle >= mesh.triangles) return false;
    static constexpr const char* kReports[] = {"[ v0id < (uint32)iMesh->vertices ]",
                                               "[ v1id < (uint32)iMesh->vertices ]",
                                               "[ v2id < (uint32)iMesh->vertices ]"};
    const uint32_t* vertices = mesh.triangle + 3 * int64_t(triangle);
    if (!HasVertices(mesh, vertices, kReports)) return false;

    const QelSkinTransformer* skin = QelGetActiveSkinTransformer();
    float4 corners[3];
    for (int i = 0; i < 3; ++i) {
        const QelVector3& p = mesh.vertex[vertices[i]];
        float4 corner(p.x, p.y, p.z, 1);
        if (skin) skin->SkinPoint(&corner, corner, int32_t(vertices[i]));
        corner.w = 1;
        QelMatrixTransformVec4(matrix, corner, &corners[i]);
    }

    return IntersectRay(corners, origin, direction, hit);
}

bool QelMeshIntersectRayNearest(const QelMesh& mesh, const QelMatrix& matrix, const float4& origin,
                                const float4& direction, float4* hit) {
    constexpr float kFarthest = 1e15f;
    float nearest = 1e16f;
    for (int32_t triangle = 0; triangle < mesh.triangles; ++triangle) {
        float4 point;
        if (!QelMeshIntersectRayTriangle(mesh, triangle, matrix, origin, direction, &point))
            continue;
        const float4 way = point - origin;
        const float distance = Dot3(way, way);
        if (!(distance < nearest)) continue;
        nearest = distance;
        *hit = point;
    }
    return nearest < kFarthest;
}

bool QelMeshGetTriangleCorners(const QelMesh& mesh, int32_t triangle, const QelMatrix& matrix,
                               float corners[9]) {
    std::fill_n(corners, 9, 0.0f);
    if (!mesh.triangle || triangle < 0 || triangle >= mesh.triangles) {
        QelAssertFailed(QEL_SOURCE_POSITION, "[ iTriangleID < iMesh->triangles ]");
        return false;
    }
    static constexpr const char* kReports[] = {
        "[ iMesh->triangle[3*iTriangleID+0] < iMesh->vertices ]",
        "[ iMesh->triangle[3*iTriangleID+1] < iMesh->vertices ]",
        "[ iMesh->triangle[3*iTriangleID+2] < iMesh->vertices ]"};
    if (!HasVertices(mesh, mesh.triangle + 3 * int64_t(triangle), kReports)) return false;
    for (int i = 0; i < 3; ++i) {
        QelVector3 p = mesh.vertex[mesh.triangle[3 * int64_t(triangle) + i]];
        if (mesh.hasObjectMatrix) QelTransformPointInPlace(mesh.objectMatrix, &p);
        QelTransformPointInPlace(matrix, &p);
        std::copy_n(&p.x, 3, corners + 3 * i);
    }
    return true;
}

bool QelNineFloatsEqual(const float a[9], const float b[9], double tolerance) {
    return std::equal(a, a + 9, b,
                      [=](double x, double y) { return std::fabs(x - y) <= tolerance; });
}

float QelMeshComputeSurfaceArea(const QelMesh& mesh) {
    double area = 0;
    ForEachFace(mesh, true, [&](const double* p0, const double* p1, const double* p2) {
        double a[3], b[3], normal[3];
        Subtract(p1, p0, a);
        Subtract(p2, p0, b);
        area += 0.5 * std::sqrt(QelVectorLengthSquaredD(QelVectorCrossProductD(a, normal, b)));
    });
    return float(area);
}

float QelMeshComputeSignedVolume(const QelMesh& mesh) {
    double volume = 0;
    ForEachFace(mesh, true, [&](const double* p0, const double* p1, const double* p2) {
        double cross[3];
        volume += Dot(p0, QelVectorCrossProductD(p1, cross, p2)) / 6;
    });
    return float(volume);
}

bool QelMeshIsPointInside(const QelMesh& mesh, const float4& point) {
    constexpr float kTolerance = 1e-6f;
    float4 local(point.x, point.y, point.z, 1);
    if (mesh.hasObjectMatrix) {
        QelSSEMatrix toMesh;
        QelSSEMatrixInvert(mesh.objectMatrix, &toMesh, kTolerance);
        local = toMesh * local;
    }
    const double eye[3] = {local.x, local.y, local.z};
    double covered = 0; // the whole sphere from inside, nothing from outside
    ForEachFace(mesh, false, [&](const double* p0, const double* p1, const double* p2) {
        double a[3], b[3], c[3];
        Subtract(p0, eye, a);
        Subtract(p1, eye, b);
        Subtract(p2, eye, c);
        covered += SolidAngle(a, b, c);
    });
    return covered > std::numbers::pi;
}
