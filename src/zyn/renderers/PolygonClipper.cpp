/*
 * Clips a convex polygon by walking around its edges, as in the Sutherland-Hodgman method.
 * setTriangle starts a new polygon; each clipAgainstPlane reads one buffer, writes the other and
 * swaps them, so cuts add up until the next triangle. A cut adds at most one vertex to a convex
 * polygon, which is how a capacity can be chosen.
 */
#include "zyn/renderers/PolygonClipper.h"

#include <algorithm>
#include <cmath>

namespace ZYN {

PolygonClipper::PolygonClipper(int capacity) {
    mVertices.reserve(capacity);
    mOutput.reserve(capacity);
}

void PolygonClipper::setTriangle(const float4 positions[3], const float4 attributes[3]) {
    mVertices.clear();
    for (int i = 0; i < 3; ++i)
        mVertices.push_back({positions[i], attributes[i]});
}

// An edge along the plane has no single crossing, and is cut in the middle.
PolygonClipper::Vertex PolygonClipper::edgePoint(const float4& point, const float4& normal,
                                                 const Vertex& from, const Vertex& to) {
    constexpr double kParallel = 1e-6;
    const float4 edge = to.mPosition - from.mPosition;
    const float along = Dot4(edge, normal);
    const float distance = Dot4(point - from.mPosition, normal);
    // The share of the edge before the crossing: from a height of -1 to one of 3 over the plane,
    // it is 1 / 4 = 0.25. The clamp keeps the point on the edge despite rounding, or if the edge
    // doesn't reach the plane.
    const float t =
        std::abs(double(along)) < kParallel ? 0.5f : std::clamp(distance / along, 0.0f, 1.0f);
    return {from.mPosition + t * edge, from.mAttribute + t * (to.mAttribute - from.mAttribute)};
}

void PolygonClipper::edgePoint(const float4& point, const float4& normal, int from, int to,
                               float4* position, float4* attribute) const {
    const Vertex vertex = edgePoint(point, normal, mVertices[from], mVertices[to]);
    *position = vertex.mPosition;
    *attribute = vertex.mAttribute;
}

bool PolygonClipper::clipAgainstPlane(const float4& point, const float4& normal) {
    const auto isOutside = [&](const Vertex& vertex) {
        // A vertex on the plane counts as inside and is kept.
        return Dot4(vertex.mPosition - point, normal) < 0;
    };
    mOutput.clear();
    if (mVertices.empty()) return false;
    // Starting from the last vertex covers the closing edge.
    const Vertex* previous = &mVertices.back();
    bool previousOutside = isOutside(*previous);
    for (const Vertex& vertex : mVertices) {
        const bool outside = isOutside(vertex);
        // The crossing goes in before the vertex, which keeps the order around the polygon.
        if (outside != previousOutside)
            mOutput.push_back(edgePoint(point, normal, *previous, vertex));
        if (!outside) mOutput.push_back(vertex);
        previous = &vertex;
        previousOutside = outside;
    }
    mVertices.swap(mOutput);
    return !mVertices.empty();
}

} // namespace ZYN
