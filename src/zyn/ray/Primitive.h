#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

struct HitAttributes;
class PreShader;
struct Ray;

// Base of everything that a ray can hit: the triangles of a mesh and the analytic shapes of a
// primitive collection. Shading only reads the common fields. Primitives aren't counted: their mesh
// or collection owns them, and render threads only read them.
class Primitive {
public:
    uint32_t mFlags = 0;                    // FACE_FLAG
    uint32_t mIndex = 0;                    // the face in its mesh, the shape in its collection
    const PreShader* mpPreShader = nullptr; // null shades as opaque green

    virtual ~Primitive() = default;

    virtual float4 getCentre() const = 0;
    virtual float4 getBoundsMin() const = 0;
    virtual float4 getBoundsMax() const = 0;

    // The extent along each of four directions.
    virtual void getSlabMin(float out[4], const float4 directions[4]) const = 0;
    virtual void getSlabMax(float out[4], const float4 directions[4]) const = 0;

    // A hit in [mfTMin, mfTMax] becomes the ray's far end. Without `cull` the inside of a shape can
    // be hit too. Of the shape that the ray leaves (mpSkip) it meets only the far side.
    virtual bool intersect(Ray&, bool /*cull*/) const { return false; }

    // Computes the surface at a world-space point of an analytic shape. Triangles use their
    // pre-shader instead.
    virtual void fillHitRecord(const float4& /*hitPoint*/, HitAttributes*) const {}
};

} // namespace ZYN
