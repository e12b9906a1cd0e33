#pragma once

#include <vector>

#include "zyn/math/Vector.h"

namespace ZYN {

// Cuts a convex polygon with one plane after another, and interpolates the attributes of new
// vertices. For clients; nothing in the library uses it.
class PolygonClipper {
public:
    explicit PolygonClipper(int capacity);

    void setTriangle(const float4 positions[3], const float4 attributes[3]);

    // Keeps the side of the normal. False if nothing is left.
    bool clipAgainstPlane(const float4& point, const float4& normal);

    // Where the edge between two vertices crosses the plane.
    void edgePoint(const float4& point, const float4& normal, int from, int to, float4* position,
                   float4* attribute) const;

    int size() const { return static_cast<int>(mVertices.size()); }
    const float4& getPosition(int vertex) const { return mVertices[vertex].mPosition; }
    const float4& getAttribute(int vertex) const { return mVertices[vertex].mAttribute; }

private:
    struct Vertex {
        float4 mPosition;
        float4 mAttribute;
    };
    static Vertex edgePoint(const float4& point, const float4& normal, const Vertex& from,
                            const Vertex& to);

    std::vector<Vertex> mVertices;
    std::vector<Vertex> mOutput;
};

} // namespace ZYN
