// The view volume of a camera, or any volume with eight corners and six flat sides.
#pragma once

#include "math/shapes/QelSSEBoundingBox.h"

class QelFrustum {
public:
    enum Side { kNear, kFar, kTop, kBottom, kLeft, kRight, kSideCount };

    float4 corners[8]; // bit 0 of the index selects high x, bit 1 high y, bit 2 the far side

    // The sides' plane equations, positive inside; NULL until the frustum is built.
    const float4* planes[kSideCount];

    float4 edges[24]; // twelve pairs of points

    QelFrustum();
    explicit QelFrustum(const QelVector3 corners[8]);
    QelFrustum(const QelFrustum& other);
    QelFrustum& operator=(const QelFrustum& other);

    // False when a side is flat or the volume has no depth: there are no planes then.
    bool SetFromCorners(const float4 corners[8]);
    bool SetFromCorners3(const QelVector3 corners[8]);
    bool SetFromBoundingBox9(const QelBoundingBox9& box);

    // Each index is 0 or 1.
    float4 GetCorner(unsigned x, unsigned y, unsigned z) const;
    float4 GetCenter() const;

    // The box around the part of `source` that may lie inside. Its corners and centre are stale.
    void ClipBox(QelSSEBoundingBox* out, const QelSSEBoundingBox& source) const;

    // The section of the frustum as triangles of three points each; none when the plane misses it.
    // `capacity` counts points, at least 6. The centroid is only written when the section has more
    // than three corners. False when the triangles don't fit, or when the section is a line.
    bool SliceWithPlane(const float4& planePoint, const float4& planeNormal, float4* triangles,
                        int* triangleCount, int capacity, float4* centroid = nullptr) const;

    // The index of the side that the ray meets first, and where; -1 when it meets none.
    int IntersectRay(float4* hit, const float4& origin, const float4& direction) const;

private:
    float4 fPlanes[kSideCount];
};

// Builds the part of a view volume that is seen through a window (x0, y0, x1, y1) of the viewport,
// in fractions; without one, the whole. False, and the frustum unchanged, when there is none.
bool MakeFrustum(QelFrustum* frustum, const QelSSEMatrix& modelViewProjection,
                 const float* window = nullptr);

// The plane with the normal (p1 - p0) x (p2 - p0); zero for points on one line.
float4 QelFrustumPlaneFromPoints(const float4& p0, const float4& p1, const float4& p2);
// Turns the plane's positive side to the point. False when the point lies in the plane.
bool QelOrientPlaneTowards(const float4& point, float4* plane);
float QelPlaneDistance(const float4& plane, const float4& point);

// The axis that a plane with this normal is projected along: -1 x, 0 y, 1 z.
int QelDominantAxisCode(const float4& normal);

// The horizontal bounds on the near plane of a view from beside the centre of a stereo pair.
void QelComputeFrustumSkew(float eyeOffset, float convergence, float nearDistance, float width,
                           float* x0, float* x1);
