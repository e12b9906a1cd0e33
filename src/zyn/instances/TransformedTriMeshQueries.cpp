// Shaders' queries about a face of a mesh.
#include <bit>

#include "zyn/instances/TransformedTriMesh.h"

namespace ZYN {
namespace {

constexpr int kNormalStream = std::countr_zero<uint32_t>(VERTEX_NORMAL);

class Corners {
public:
    Corners(const TriangleMesh& source, const VertexRecords& vertices, uint32_t face)
        : mVertices(vertices), mpCorners(source.getFace(face)) {}

    const float4& position(int i) const { return *mVertices.getVertex(mpCorners[i]); }

    // False for a mesh without normals.
    bool readNormals() {
        if (!mVertices.has(kNormalStream)) return false;
        for (int i = 0; i < 3; ++i)
            mNormals[i] = mVertices.get(kNormalStream, mpCorners[i]);
        return true;
    }
    const float4& normal(int i) const { return mNormals[i]; }

private:
    const VertexRecords& mVertices;
    const uint32_t* const mpCorners;
    float4 mNormals[3];
};

float distanceToSegment(const float4& a, const float4& b, const float4& p) {
    const float4 along = b - a;
    const float squared = Dot4(along, along);
    const float t = Dot4(p - a, along);
    if (squared == 0 || t < 0) return length(a - p);
    if (t > squared) return length(b - p);
    return length(a + along * (t / squared) - p);
}

// A point on the curve from a to b with these unit tangents at its ends.
float4 pointOnCurve(const float4& a, const float4& b, const float4& tangentA,
                    const float4& tangentB, float u, float v) {
    const float size = length(b - a);
    return a * ((1 + 2 * v) * u * u) + tangentA * (u * u * v * size) -
           tangentB * (v * v * u * size) + b * ((1 + 2 * u) * v * v);
}

// The part of an edge perpendicular to a vertex normal. The edge itself if that part is below the
// surface (`side` < 0) or above it (> 0).
float4 edgeTangent(const float4& edge, const float4& vertexNormal, const float4& normal,
                   float side) {
    const float4 tangent = Cross(vertexNormal, Cross(edge, vertexNormal));
    return normalize(Dot4(tangent, normal) * side < 0 ? edge : tangent);
}

bool isFlat(const Corners& corners, const float4& normal) {
    for (int i = 0; i < 3; ++i) {
        const float4 difference = corners.normal(i) - normal;
        for (int axis = 0; axis < 3; ++axis)
            if (!(std::fabs(difference[axis]) < 1e-6f)) return false;
    }
    return true;
}

} // namespace

// After Van Oosterom and Strackee.
float TransformedTriMesh::getSolidAngle(uint32_t face, const float4& point) const {
    const Corners corners(mSource, mVertices, face);
    float4 to[3];
    float size[3];
    for (int i = 0; i < 3; ++i) {
        to[i] = corners.position(i) - point;
        to[i].w = 0;
        size[i] = length(to[i]);
    }
    const float volume = std::fabs(Dot4(to[0], Cross(to[1], to[2])));
    const float rest = size[0] * size[1] * size[2] + Dot4(to[0], to[1]) * size[2] +
                       Dot4(to[0], to[2]) * size[1] + Dot4(to[1], to[2]) * size[0];
    return 2 * std::atan2(volume, rest);
}

float TransformedTriMesh::getDistance(uint32_t face, const float4& point) const {
    const Corners corners(mSource, mVertices, face);
    float4 edges[3];
    for (int i = 0; i < 3; ++i)
        edges[i] = corners.position((i + 1) % 3) - corners.position(i);
    const float4 normal = normalize(Cross(edges[0], edges[1]), 1e-6f, {0, 0, 1, 0});

    const float height = Dot4(corners.position(0) - point, normal);
    const float4 foot = point + normal * height;
    bool inside = true;
    for (int i = 0; i < 3; ++i)
        inside &= !(Dot4(foot - corners.position(i), Cross(normal, edges[i])) < 0);
    if (inside) return std::fabs(height);

    float nearest = kBigValuef;
    for (int i = 0; i < 3; ++i)
        nearest = std::min(
            nearest, distanceToSegment(corners.position(i), corners.position((i + 1) % 3), point));
    return nearest;
}

// The smooth surface is a curve along the first edge, and a second one from a point on it to the
// last vertex.
float TransformedTriMesh::getSmoothSurfaceOffset(uint32_t face, const float4& weights,
                                                 const float4& normal, bool flip) const {
    Corners corners(mSource, mVertices, face);
    const float edgeWeight = weights.x + weights.y;
    if (!corners.readNormals() || !(edgeWeight > 0) || isFlat(corners, normal)) return 0;
    const float side = flip ? -1.0f : 1.0f;

    const float4 edge = corners.position(1) - corners.position(0);
    const float u = weights.x > 0 ? weights.x / edgeWeight : 0;
    const float v = weights.y > 0 ? weights.y / edgeWeight : 0;
    const float4 onEdge = pointOnCurve(corners.position(0), corners.position(1),
                                       edgeTangent(edge, corners.normal(0), normal, side),
                                       edgeTangent(edge, corners.normal(1), normal, -side), u, v);
    const float4 edgeNormal = normalize(corners.normal(0) * u + corners.normal(1) * v);

    const float4 across = corners.position(2) - onEdge;
    const float4 onSurface = pointOnCurve(
        onEdge, corners.position(2), edgeTangent(across, edgeNormal, normal, side),
        edgeTangent(across, corners.normal(2), normal, side), 1 - weights.z, weights.z);
    const float offset = Dot4(onSurface - corners.position(0), normalize(normal)) * side;
    return offset > 0 ? offset : 0;
}

void TransformedTriMesh::correctShadingNormal(uint32_t face, const float4& weights, bool flip,
                                              const float4& direction, float4* normal) const {
    Corners corners(mSource, mVertices, face);
    if (!corners.readNormals()) return;

    bool turned = false;
    float4 sum(0.0f);
    for (int i = 0; i < 3; ++i) {
        float4 vertexNormal = flip ? -corners.normal(i) : corners.normal(i);
        if (Dot4(direction, vertexNormal) < 0) {
            vertexNormal = normalize(Cross(direction, Cross(vertexNormal, direction)));
            turned = true;
        }
        sum += vertexNormal * weights[i];
    }
    if (turned) *normal = normalize(sum);
}

} // namespace ZYN
