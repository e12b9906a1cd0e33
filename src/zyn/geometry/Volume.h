#pragma once

#include "zyn/core/objects/AssetType.h"
#include "zyn/core/objects/RefCountedObject.h"
#include "zyn/math/Vector.h"

namespace ZYN {

// A participating medium, such as smoke or fog, that a client attaches to a geometry with
// IGeometry::setUserRef. It fills the unit cube of the geometry's space. Render threads sample it
// concurrently.
class Volume : public virtual RefCountedObject {
public:
    // Only names the kind: clients create their own media, so there is no record to find.
    class type_t : public AssetType {
    public:
        const char* getName() const override;
    };

    // The colour at a point of the unit cube, and the density in w.
    virtual float4 sample(const float4& point) const = 0;

    // Whether the samples glow instead of being lit.
    virtual bool isUnlit() const = 0;

    bool mbShadowed = false; // lights ask for shadows inside it
};

} // namespace ZYN
