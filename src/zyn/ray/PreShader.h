#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

class Geometry;
struct HitAttributes;
class RenderContext;
class Shader;

// Turns a hit on a face into the surface at that point, and names the shader of the face.
// The mesh or collection that made it owns it; nothing in it changes after that, so that all render
// threads use it at the same time. Neither pointer is counted: the instance keeps its shader alive.
class PreShader {
public:
    PreShader(const Shader* shader, const Geometry* sourceGeometry)
        : mpShader(shader), mpSourceGeometry(sourceGeometry) {}
    virtual ~PreShader() = default;
    PreShader(const PreShader&) = delete;
    PreShader& operator=(const PreShader&) = delete;

    // `weights` are those of the face's three vertices (analytic shapes don't read them),
    // `hitPoint` is the ray's (meshes don't read it).
    virtual void preShade(uint32_t face, const float4& weights, const float4& hitPoint,
                          HitAttributes* out) const = 0;

    const Shader* const mpShader;
    // Identifies the medium that a refracted ray enters here; null for analytic shapes.
    const Geometry* const mpSourceGeometry;
};

} // namespace ZYN
