// Carries normal maps from one set of texture coordinates to another: the directions in which u and
// v grow turn with them, and normals are stored relative to these.
#pragma once

#include <array>

#include "gl/draw/GLTexturedTriangleCache.h"
#include "gl/texturespace/QelUVFaces.h"

// What the tangent and the binormal of the old coordinates are in the new ones. A normal (x, y, z)
// becomes x * tangent + y * binormal + (0, 0, z). The axes stay as they are where a triangle has no
// direction.
GLTexturedTriangleCache::Frame QelTurnTangents(const std::array<QelVector3, 3>& points,
                                               const QelTriangleUV& from, const QelTriangleUV& to);
