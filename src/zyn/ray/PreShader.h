#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

class Geometry;
struct HitAttributes;
class RenderContext;
class Shader;

// Turns a hit on a face into the surface at that point, and gives the face's shader. The mesh or
// collection that created it owns it. It never changes, so all render threads can use it
// concurrently. Neither pointer is counted: the instance keeps its shader alive.
class PreShader {
public:
    PreShader(const Shader* shader, const Geometry* sourceGeometry)
        : mpShader(shader), mpSourceGeometry(sourceGeometry) {}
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
};

} // namespace ZYN
