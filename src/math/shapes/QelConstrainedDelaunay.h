// The general triangulator behind QelTriangulator.h. Call that instead: it has a direct answer for
// most polygons.
#pragma once

#include "math/shapes/QelTriangulator.h"

enum class QelTriangulatedArea { InsideRing, HullWithRing, Hull };

// Throws and answers as the functions of QelTriangulator.h do, for each area.
bool QelConstrainedDelaunay(std::span<const QelPoint2D> points, QelTriangulatedArea area,
                            int maxTriangles, std::vector<int32_t>* triangles);
