// Surroundings as the faces of a cube, from an image that has them by longitude and latitude.
// For clients; nothing in the library calls it.
#pragma once

#include <cstdint>
#include <vector>

#include "records/QelTypes.h"

struct QelHostImage;

// Where a direction lies in such an image: u from its left to its right, v from its top to its
// bottom, both 0 to 1. The image begins, and ends, at -z; +y is its top.
QelVector2 QelDirectionToLatLongUV(const QelVector3& direction);

// `face` counts from GL_TEXTURE_CUBE_MAP_POSITIVE_X on. Opaque pixels of blue, green, red and
// alpha, `size` in each direction, ready for glTexImage2D.
std::vector<uint8_t> QelSphereMapToCubeFace(int face, int size, const QelHostImage& image);
