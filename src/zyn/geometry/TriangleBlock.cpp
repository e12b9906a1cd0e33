#include "zyn/geometry/TriangleBlock.h"

#include <algorithm>

namespace ZYN {

TriangleBlock::TriangleBlock(const Triangle& triangle)
    : mFlags(triangle.mFlags), mpTriangle(&triangle) {
    const float4& a = *triangle.mpVertices[0];
    double e1[3], e2[3];
    for (int i = 0; i < 3; ++i) {
        e1[i] = double((*triangle.mpVertices[1])[i]) - a[i];
        e2[i] = double((*triangle.mpVertices[2])[i]) - a[i];
    }
    const double normal[] = {e1[1] * e2[2] - e1[2] * e2[1], e1[2] * e2[0] - e1[0] * e2[2],
                             e1[0] * e2[1] - e1[1] * e2[0]};

    const double x = std::abs(normal[0]), y = std::abs(normal[1]), z = std::abs(normal[2]);
    mnAxis = x > y && x > z ? 0 : y > z ? 1 : 2;
    const int u = TRI_INTERSECT_TABLE[mnAxis + 1], v = TRI_INTERSECT_TABLE[mnAxis + 2];
    const double along = normal[mnAxis];

    mfNormalU = static_cast<float>(normal[u] / along);
    mfNormalV = static_cast<float>(normal[v] / along);
    mfVertexK = a[mnAxis];
    mfVertexU = a[u];
    mfVertexV = a[v];
    mfSide = along < 0 ? -1.0f : 1.0f;

    // Turned so that the area and all weights of points inside are positive.
    const double turn = along > 0 ? -1 : 1;
    mEdges[0] = static_cast<float>(-e2[v] * turn);
    mEdges[1] = static_cast<float>(e2[u] * turn);
    mEdges[2] = static_cast<float>(e1[v] * turn);
    mEdges[3] = static_cast<float>(-e1[u] * turn);
    mfArea = static_cast<float>(std::abs(along));
    mfInvArea = static_cast<float>(1 / std::abs(along));
}

} // namespace ZYN
