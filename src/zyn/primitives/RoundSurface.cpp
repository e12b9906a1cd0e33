#include "zyn/primitives/RoundSurface.h"

#include "zyn/ray/HitAttributes.h"

namespace ZYN {

void FillRoundSurface(const RoundSurface& surface, const float4& point,
                      const TransformedGeometry& collection, HitAttributes* out) {
    const float4 kX(1, 0, 0, 0), kZ(0, 0, 1, 0);
    float4 outwards; // in the collection's space
    float4 normal;   // in world space
    if (surface.mpDirection) {
        normal = *surface.mpDirection;
        outwards = normalize(
            TransformDirection(collection.getInverseNormalMatrix(), normal) * float4(1, 1, 1, 0),
            FLT_MIN, kX);
    } else {
        outwards = normalize(point - surface.mCore, FLT_MIN, kZ);
        normal = TransformDirection(collection.getNormalMatrix(), outwards) * float4(1, 1, 1, 0);
    }
    out->mNormal = out->mGeometricNormal = normalize(normal, FLT_MIN, kX);

    // More precise than the ray's own point: this one is on the surface.
    out->mPosition =
        TransformPoint(collection.getMatrix(), surface.mCore + outwards * surface.mfRadius);
}

} // namespace ZYN
