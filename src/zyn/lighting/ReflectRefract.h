// Reflection and refraction. Dot products use all four lanes.
#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// Mirrors `a`, which points away from the surface, at the unit normal.
inline float4 reflect(const float4& a, const float4& normal) {
    return normal * (2 * Dot4(a, normal)) - a;
}

// The unit direction in which a highlight is brightest.
inline float4 highlightAxis(const float4& view, const float4& normal) {
    const float4 mirrored = reflect(view, normal);
    return normalize(mirrored, 1e-6f, mirrored);
}

// Refracts a unit direction that passes from a medium of index `from` to one of index `to`. The
// unit normal is on the side that the direction comes from. False, with *direction unchanged, in
// case of total reflection.
inline bool refract(float4* direction, const float4& normal, float from, float to) {
    const float4 along = (*direction - normal * Dot4(*direction, normal)) * (from / to);
    const float k = 1 - Dot4(along, along);
    if (!(k >= 1e-12)) return false;
    *direction = along - normal * std::sqrt(k);
    return true;
}

} // namespace ZYN
