#include "zyn/primitives/RoundSurface.h"

#include "zyn/ray/HitAttributes.h"

namespace ZYN {

void FillRoundSurface(const RoundSurface& surface, const float4& point,
                      const TransformedGeometry& collection, HitAttributes* out) {
    const float4 kX(1, 0, 0, 0), kZ(0, 0, 1, 0);
    const float4 outwards = normalize(point - surface.mCore, FLT_MIN, kZ);
    const float4 normal =
        surface.mpDirection
            ? *surface.mpDirection
            : TransformDirection(collection.getNormalMatrix(), outwards) * float4(1, 1, 1, 0);
    out->mNormal = out->mGeometricNormal = normalize(normal, FLT_MIN, kX);

    // More precise than the ray's own point: this one is on the surface. It is the one that was
    // hit, also below a normal of the client's: from another side, what is seen through the shape
    // would be the same side again.
    out->mPosition =
        TransformPoint(collection.getMatrix(), surface.mCore + outwards * surface.mfRadius);
}

} // namespace ZYN
