// From a hit to a colour.
#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

class PreShader;
class Primitive;
struct Ray;
class RenderContext;

// Shades the hit that a query stored in the ray; the result is ray.mShaded. Unless it is a shadow
// ray, also notes a mesh with a volume that the ray enters or leaves here.
// A primitive without a pre-shader or shader is opaque green.
void ShadeHitPrimitive(const Primitive& hit, Ray& ray, RenderContext& context);

// The same for a known pre-shader that has a shader.
void ShadeHitWithPreShader(const PreShader& preShader, uint32_t face, Ray& ray,
                           RenderContext& context);

// The emission of a face at the barycentric point (u, v, 1 - u - v), for the mesh light.
float4 GetEmissiveColorAt(const PreShader& preShader, uint32_t face, float2 uv, float footprint,
                          const float4& hitPoint, RenderContext& context);

} // namespace ZYN
