// Flat coloured triangles of a control. Points that a matrix transforms are divided by w.
#pragma once

#include <span>

#include "gl/draw/GLVertexCache.h"
#include "math/matrix/QelMatrix.h"

class GLTriangleCache : public GLVertexCache {
public:
    void AddTriangle(const float4& p0, const float4& p1, const float4& p2, const float4& color,
                     uint8_t tag = 0);
    void AddTriangle(const QelSSEMatrix& m, const float4& p0, const float4& p1, const float4& p2,
                     const float4& color, uint8_t tag = 0);

    // Every corner moves inwards by the inset. A colour that can't be seen adds nothing.
    void AddQuad(const float4 (&corners)[4], const float4& color, uint8_t tag = 0, float inset = 0);
    void AddQuad(const QelSSEMatrix& m, const float4 (&corners)[4], const float4& color,
                 uint8_t tag = 0);

    // The unit disc in the xy plane of the matrix. A step that doesn't divide 360 leaves a gap.
    void AddDisc(const QelSSEMatrix& m, int degreesPerSegment, const float4& color,
                 uint8_t tag = 0);

    // Between the same arc as two matrices place it.
    void AddRingSector(const QelSSEMatrix& inner, const QelSSEMatrix& outer, float start,
                       float sweep, int degreesPerSegment, const float4& color, uint8_t tag = 0);

    // Along x from 0 to 1; the sizes are shares of that length. `width` counts from the axis,
    // `thickness` from edge to edge.
    struct Arrow {
        float thickness, width, headLength;
    };
    void AddArrow(const QelSSEMatrix& m, const Arrow& arrow, const float4& color, uint8_t tag = 0);

    // An equilateral triangle whose tip lies where the matrix puts (1, 0, 0). It opens along x, is
    // turned about the z axis through the origin, and grows by the outset on every side.
    void AddWedge(const QelSSEMatrix& m, float scale, float degrees, const float4& color,
                  uint8_t tag = 0, float outset = 0); // for clients

    // Between the origin and y = x^2 - 1. The matrix applies twice.
    void AddParabolaFan(const QelSSEMatrix& m, const float4& color); // for clients

    // From the centre to each pair of neighbouring points whose flags are both set.
    void AddFan(const QelSSEMatrix& m, const float4& centre, std::span<const float4> points,
                std::span<const bool> flags, const float4& color); // for clients

    void Render(bool withColors = true) const;
};
