#pragma once

#include "zyn/primitives/PrimitiveBVH.h"
#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

// Analytic primitives with a common transform and their own bounding-volume hierarchy, as rays see
// them. Also the geometry that their hits report.
class PrimitiveSet : public TransformedGeometry {
public:
    // Render threads only trace sets that aren't empty.
    bool isEmpty() const { return mPrimitives.empty(); }
    const Primitive* getPrimitive(uint32_t index) const { return mPrimitives[index]; }

    // The nearest primitive in the ray's interval, or null. The ray's far end moves to the hit.
    // Both ways through the tree give the same answer: `recurse` uses the call stack.
    const Primitive* traceClosest(Ray* ray, bool recurse = false) const;
    // Any primitive in the ray's interval, or null.
    const Primitive* traceAny(Ray* ray, bool recurse = false) const;

protected:
    PrimitiveBVH::Primitives mPrimitives;
    PrimitiveBVH mTree; // while primitives are added there is none

private:
    const Primitive* trace(HIT wanted, bool recurse, Ray* ray) const;
};

} // namespace ZYN
