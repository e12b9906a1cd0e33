#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

class Geometry;
struct HitAttributes;
class RenderContext;
class Shader;
class TransformedGeometry;

// Turns a hit on a face into the surface at that point, and gives the face's shader. The mesh or
// collection that created it owns it. It never changes, so all render threads can use it
// concurrently. No pointer is counted: the instance keeps its shader alive.
class PreShader {
public:
    PreShader(const Shader* shader, const Geometry* sourceGeometry,
              const TransformedGeometry* placed = nullptr)
        : mpShader(shader), mpSourceGeometry(sourceGeometry), mpPlaced(placed) {}
    virtual ~PreShader() = default;
    PreShader(const PreShader&) = delete;
    PreShader& operator=(const PreShader&) = delete;

    // `weights` are those of the face's three vertices, which analytic shapes ignore. `hitPoint` is
    // the ray's, which meshes ignore.
    virtual void preShade(uint32_t face, const float4& weights, const float4& hitPoint,
                          HitAttributes* out) const = 0;

    const Shader* const mpShader;
    // Identifies the medium that a refracted ray enters; null for analytic shapes.
    const Geometry* const mpSourceGeometry;
    const TransformedGeometry* const mpPlaced; // the mesh that its faces belong to, or null
};

} // namespace ZYN
