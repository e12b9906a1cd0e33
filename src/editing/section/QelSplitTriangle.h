// Splits a triangle along a plane.
#pragma once

#include <array>
#include <span>

#include "math/float4.h"
#include "records/QelTypes.h"

struct QelClipCorner {
    QelVector3 position = {0, 0, 0};
    QelVector3 normal = {0, 0, 0};
    QelVector2 texture = {0, 0};
};
using QelClipTriangle = std::array<QelClipCorner, 3>;

enum class QelPlaneSide { kNegative, kPositive };

// The part of a triangle on one side of a plane: zero, one or two triangles with the same winding.
// Both sides together give the whole triangle; one that lies in the plane is on the positive side.
class QelTrianglePart {
public:
    QelTrianglePart(const QelClipTriangle& triangle, const float4& plane, QelPlaneSide side);

    std::span<const QelClipTriangle> Triangles() const { return {fTriangles.data(), fCount}; }

private:
    std::array<QelClipTriangle, 2> fTriangles;
    size_t fCount = 0;
};
