#include "zyn/geometry/TriangleBlock.h"

#include <algorithm>
#include <cmath>

#include "zyn/ray/PreShader.h"
#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

void TriangleBlock::set(int place, const Triangle& triangle) {
    const float4& a = *triangle.mpVertices[0];
    double e1[3], e2[3];
    for (int i = 0; i < 3; ++i) {
        e1[i] = double((*triangle.mpVertices[1])[i]) - a[i];
        e2[i] = double((*triangle.mpVertices[2])[i]) - a[i];
    }
    const double normal[] = {e1[1] * e2[2] - e1[2] * e2[1], e1[2] * e2[0] - e1[0] * e2[2],
                             e1[0] * e2[1] - e1[1] * e2[0]};

    const double x = std::abs(normal[0]), y = std::abs(normal[1]), z = std::abs(normal[2]);
    const uint32_t k = x > y && x > z ? 0 : y > z ? 1 : 2;
    const int u = TRI_INTERSECT_TABLE[k + 1], v = TRI_INTERSECT_TABLE[k + 2];
    const double along = normal[k];
    mNormalU[place] = static_cast<float>(normal[u] / along);
    mNormalV[place] = static_cast<float>(normal[v] / along);
    mVertexU[place] = a[u];
    mVertexV[place] = a[v];
    mVertexK[place] = a[k];

    // Reversed if necessary, so that the area and all weights of points inside are positive. A
    // power of two rounds nothing.
    const double longest =
        std::max({std::abs(e1[u]), std::abs(e1[v]), std::abs(e2[u]), std::abs(e2[v])});
    const double scale = std::copysign(std::ldexp(1.0, -std::ilogb(longest)), along);
    mSecondU[place] = static_cast<float>(e2[v] * scale);
    mSecondV[place] = static_cast<float>(-e2[u] * scale);
    mThirdU[place] = static_cast<float>(-e1[v] * scale);
    mThirdV[place] = static_cast<float>(e1[u] * scale);
    mArea[place] = static_cast<float>(along * scale);

    const PreShader* const preShader = triangle.mpPreShader;
    const bool mirrored = preShader && preShader->mpPlaced && preShader->mpPlaced->isMirrored();
    uint32_t flags = triangle.mFlags & (FACE_CASTS_SHADOWS | FACE_SHADOW_CATCHER | FACE_HIDDEN);
    if (triangle.mFlags & FACE_ONE_SIDED) flags |= FACE_RECEIVES_SHADOWS;
    const uint64_t word = reinterpret_cast<uint64_t>(&triangle) << kAddressShift |
                          flags << kFlagShift | ((along < 0) != mirrored) << kSignBit | k;
    mnWords[0][place] = static_cast<uint32_t>(word);
    mnWords[1][place] = word >> 32;
}

} // namespace ZYN
