// The general triangulator behind QelTriangulator.h. Call that one: it is faster for most polygons.
#pragma once

#include "math/shapes/QelTriangulator.h"

enum class QelTriangulatedArea { InsideRing, HullWithRing, Hull };

// Throws and returns the same as the functions of QelTriangulator.h, depending on the area.
bool QelConstrainedDelaunay(std::span<const QelPoint2D> points, QelTriangulatedArea area,
                            int maxTriangles, std::vector<int32_t>* triangles);
