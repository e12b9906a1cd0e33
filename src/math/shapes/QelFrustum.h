// The view volume of a camera, or any volume with eight corners and six flat sides.
#pragma once

#include <vector>

#include "math/shapes/QelSSEBoundingBox.h"

// The section of a volume with a plane: triangles of three points each; none if the plane misses.
// The centre is only used for sections with more than three corners.
struct QelSection {
    std::vector<float4> triangles;
    float4 centre = float4(0.0f);
};

class QelFrustum {
public:
    enum Side { kNear, kFar, kTop, kBottom, kLeft, kRight, kSideCount };

    // Bit 0 of a corner's index selects high x, bit 1 high y, bit 2 the far side. None if a side is
    // flat or the volume has no depth.
    static std::optional<QelFrustum> FromCorners(const float4 corners[8]);
    static std::optional<QelFrustum> FromBox(const QelBoundingBox9& box);

    const float4& Corner(int index) const { return fCorners[index]; }
    const float4& Plane(Side side) const { return fPlanes[side]; } // positive inside
    float4 Centre() const;

    // A box around the part of `box` that may be inside.
    QelSSEBoundingBox ClipBox(const QelSSEBoundingBox& box) const;

    // None when the section is a line.
    std::optional<QelSection> SliceWithPlane(const float4& plane) const;

    // The first side that the ray meets, and where.
    struct Hit {
        Side side;
        float4 point;
    };
    // For clients.
    std::optional<Hit> IntersectRay(const float4& origin, const float4& direction) const;

private:
    float4 fCorners[8];
    float4 fPlanes[kSideCount];
};

// The part of a view volume behind a window of the viewport.
struct QelViewWindow {
    float x0 = 0, y0 = 0, x1 = 1, y1 = 1; // in fractions
};
std::optional<QelFrustum> MakeFrustum(const QelSSEMatrix& modelViewProjection,
                                      const QelViewWindow& window = {});

// The section of a box that is grown to more than twice its size. For clients.
std::optional<QelSection> QelSliceBoxWithPlane(const QelBoundingBox9& box, const float4& plane);

// The horizontal bounds on the near plane of an off-centre view of a stereo pair.
struct QelHorizontalBounds {
    float left, right;
};
QelHorizontalBounds QelComputeFrustumSkew(float eyeOffset, float convergence, float nearDistance,
                                          float width); // for clients
