// Where light goes at a surface. Dot products run over all four lanes.
#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// The mirror image of `a`, which points away from the surface, about the unit normal.
inline float4 reflect(const float4& a, const float4& normal) {
    return normal * (2 * Dot4(a, normal)) - a;
}

// The direction in which a highlight is brightest, at unit length.
inline float4 highlightAxis(const float4& view, const float4& normal) {
    const float4 mirrored = reflect(view, normal);
    return normalize(mirrored, 1e-6f, mirrored);
}

// Bends a unit direction that travels through a surface, from the index `from` into the index `to`.
// The unit normal stands on the side that the direction comes from. False when everything is
// reflected instead: then *direction stays.
inline bool refract(float4* direction, const float4& normal, float from, float to) {
    const float4 along = (*direction - normal * Dot4(*direction, normal)) * (from / to);
    const float k = 1 - Dot4(along, along);
    if (!(k >= 1e-12)) return false;
    *direction = along - normal * std::sqrt(k);
    return true;
}

} // namespace ZYN
