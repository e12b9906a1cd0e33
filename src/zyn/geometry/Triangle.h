#pragma once

#include "zyn/math/BBox.h"
#include "zyn/ray/Primitive.h"

namespace ZYN {

// A face of a mesh in the world. A mesh keeps these in one array; the ray/triangle test uses the
// copies in the leaves of the scene's tree instead (see TriangleBlock).
class Triangle final : public Primitive {
public:
    // The vertices' positions in the mesh's records, w = 1.
    const float4* mpVertices[3] = {};

    // Faces without area are dropped.
    static bool isDegenerate(const float4& a, const float4& b, const float4& c);

    BBox getBounds() const {
        BBox box;
        for (const float4* vertex : mpVertices)
            box.extend(*vertex);
        return box;
    }

    float4 getCentre() const override;
    float4 getBoundsMin() const override;
    float4 getBoundsMax() const override;
    void getSlabMin(float out[4], const float4 directions[4]) const override;
    void getSlabMax(float out[4], const float4 directions[4]) const override;

    // Only hits the front side, whatever the argument.
    bool intersect(Ray& ray, bool cull) const override;
};

} // namespace ZYN
