// From a hit to a colour.
#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

class PreShader;
class Primitive;
struct Ray;
class RenderContext;

// Shades the hit that a query left in the ray: the result is ray.mShaded. Unless the ray looks for
// shadows it also notes the mesh with a volume that the ray enters or leaves here.
// A primitive without a pre-shader, or whose pre-shader has no shader, is opaque green.
void ShadeHitPrimitive(const Primitive& hit, Ray& ray, RenderContext& context);

// The same for a face whose pre-shader is at hand, and has a shader.
void ShadeHitWithPreShader(const PreShader& preShader, uint32_t face, Ray& ray,
                           RenderContext& context);

// What a face emits at the barycentric point (u, v, 1 - u - v), for the mesh light.
float4 GetEmissiveColorAt(const PreShader& preShader, uint32_t face, float2 uv, float footprint,
                          const float4& hitPoint, RenderContext& context);

} // namespace ZYN
