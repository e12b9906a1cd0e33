// Coloured lines of a control. Points that a matrix transforms aren't divided by w.
#pragma once

#include <optional>

#include "gl/draw/GLVertexCache.h"
#include "math/matrix/QelMatrix.h"

class GLLineCache : public GLVertexCache {
public:
    struct Line {
        float4 from, to;
    };

    void AddLine(const float4& p0, const float4& c0, const float4& p1, const float4& c1,
                 uint8_t tag = 0);
    void AddLine(const float4& p0, const float4& p1, const float4& color, uint8_t tag = 0) {
        AddLine(p0, color, p1, color, tag);
    }
    void AddQuadOutline(const float4 (&corners)[4], const float4& color, uint8_t tag = 0);

    // The unit circle in the xy plane of the matrix. The last segment may overlap the first.
    void AddCircle(const QelSSEMatrix& m, int degreesPerSegment, const float4& color,
                   uint8_t tag = 0);

    // The same arc as two matrices place it, closed at its ends unless it goes all the way round.
    // Equal matrices give one line.
    void AddArcBand(const QelSSEMatrix& inner, const QelSSEMatrix& outer, float start, float sweep,
                    int degreesPerSegment, const float4& color, uint8_t tag = 0);

    // y = x^2 - 1 for x from -1 to 1.
    void AddParabola(const QelSSEMatrix& m, const float4& color);

    // From inner (1, 0, 0) to outer (1, 0, 0), turned about the z axis of the whole.
    void AddRotatedSpoke(const QelSSEMatrix& inner, const QelSSEMatrix& outer, float degrees,
                         const float4& color, uint8_t tag = 0); // for clients

    // The index-th of all lines, or of those with the tag when it isn't 0.
    std::optional<Line> GetLine(size_t index, uint8_t tag = 0) const; // for clients

    void Render(bool withColors = true) const;
};
