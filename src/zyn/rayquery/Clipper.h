#pragma once

#include "zyn/core/objects/Asset.h"
#include "zyn/core/objects/TimeStampedObject.h"
#include "zyn/core/parameters/ParameterCollection.h"
#include "zyn/math/Vector.h"
#include "zyn/rayquery/IClipper.h"

namespace ZYN {

struct Ray;
struct RayPacket4;

// Base of the clippers, which narrow the interval of every ray before it is traced.
class Clipper : public Asset,
                public virtual IClipper,
                public TimeStampedObject,
                public ParameterCollection {
    ZYN_ASSET_TYPE(Clipper, Asset)

public:
    // Whether the ray points into the kept side. The interval may end up empty either way.
    virtual bool clipRay(Ray* ray) const = 0;
    virtual void clipRayPacket4(RayPacket4* packet) const = 0;

    virtual bool isInside(const float4& point) const = 0;

    // Bits 1, 2 and 4 for the vertices inside.
    virtual uint32_t classifyTriangle(const float4& p0, const float4& p1,
                                      const float4& p2) const = 0;
};

} // namespace ZYN
