#pragma once

#include "zyn/rayquery/Clipper.h"

namespace ZYN {

// Keeps the positive side of a plane.
class ClippingPlane final : public Clipper {
    ZYN_ASSET_TYPE(ClippingPlane, Clipper)

public:
    ClippingPlane();

    void parameterChanged(int) override { markChanged(); }

    // Doesn't clip a ray exactly along the plane. Traced rays never are: their directions have no
    // zeros, so the distant crossing empties the interval of those on the cut side.
    bool clipRay(Ray* ray) const override;
    void clipRayPacket4(RayPacket4* packet) const override;

    bool isInside(const float4& point) const override { return Dot4(mPlane, point) > 0; }
    uint32_t classifyTriangle(const float4& p0, const float4& p1, const float4& p2) const override;

private:
    float4 mPlane = {1, 0, 0, 0}; // a, b, c, d of ax + by + cz + d; not normalised
};

} // namespace ZYN
