#pragma once

#include "zyn/primitives/PrimitiveBVH.h"
#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

// Analytic primitives under one transform and one bounding-volume tree of their own, as rays see
// them. It is also the geometry that their hits report.
class PrimitiveSet : public TransformedGeometry {
public:
    // Render threads ask only a set that holds something.
    bool isEmpty() const { return mPrimitives.empty(); }
    const Primitive* getPrimitive(uint32_t index) const { return mPrimitives[index]; }

    // The nearest primitive inside the ray's interval, whose far end moves to the hit, or null. The
    // two forms differ in how they walk, and a context's mbUseStack says which to take; so do the
    // forms below, which answer any primitive on the way.
    const Primitive* traceClosestStack(Ray* ray) const;
    const Primitive* traceClosestRecursive(Ray* ray) const;
    const Primitive* traceAnyStack(Ray* ray) const;
    const Primitive* traceAnyRecursive(Ray* ray) const;

protected:
    PrimitiveBVH::Primitives mPrimitives;
    PrimitiveBVH mTree; // while primitives are added there is none

private:
    enum class WALK { RECURSION, ARRAY };
    const Primitive* trace(HIT wanted, WALK walk, Ray* ray) const;
};

} // namespace ZYN
