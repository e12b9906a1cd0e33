#include "gl/draw/GLLineCache.h"

#include <GL/gl.h>

#include <cmath>

#include "gl/draw/QelUnitCircle.h"

void GLLineCache::AddLine(const float4& p0, const float4& c0, const float4& p1, const float4& c1,
                          uint8_t tag) {
    AddVertex(p0, c0, tag);
    AddVertex(p1, c1, tag);
}

void GLLineCache::AddQuadOutline(const float4 (&corners)[4], const float4& color, uint8_t tag) {
    for (int i = 0; i < 4; ++i)
        AddLine(corners[i], corners[(i + 1) % 4], color, tag);
}

void GLLineCache::AddCircle(const QelSSEMatrix& m, int degreesPerSegment, const float4& color,
                            uint8_t tag) {
    const float step = QelDegToRad(float(degreesPerSegment));
    if (!(step > 0)) return;
    float angle = 0;
    do {
        const float4 from = m * QelUnitCirclePoint(angle);
        angle += step;
        AddLine(from, m * QelUnitCirclePoint(angle), color, tag);
    } while (angle < kQelFullCircle);
}

void GLLineCache::AddArcBand(const QelSSEMatrix& inner, const QelSSEMatrix& outer, float start,
                             float sweep, int degreesPerSegment, const float4& color, uint8_t tag) {
    const auto same = [](const float4& a, const float4& b) { return Dot4(a - b, a - b) < 1e-15f; };
    const QelArc arc(start, sweep, degreesPerSegment);
    for (int i = 0; i < arc.segments; ++i) {
        const float4 a = arc.At(i), b = arc.At(i + 1);
        const float4 innerA = inner * a, innerB = inner * b, outerA = outer * a, outerB = outer * b;
        AddLine(innerA, innerB, color, tag);
        if (same(innerA, outerA) && same(innerB, outerB)) continue;
        AddLine(outerA, outerB, color, tag);
        if (sweep >= 360) continue;
        if (i == 0) AddLine(innerA, outerA, color, tag);
        if (i == arc.segments - 1) AddLine(outerB, innerB, color, tag);
    }
}

void GLLineCache::AddParabola(const QelSSEMatrix& m, const float4& color) {
    const auto at = [&m](int i) {
        const float x = float(i) / 9;
        return m * float4(x, x * x - 1, 0, 1);
    };
    for (int i = -9; i < 9; ++i)
        AddLine(at(i), at(i + 1), color);
}

void GLLineCache::AddRotatedSpoke(const QelSSEMatrix& inner, const QelSSEMatrix& outer,
                                  float degrees, const float4& color, uint8_t tag) {
    const QelSSEMatrix turn = RotationZ(QelDegToRad(degrees));
    const float4 tip(1, 0, 0, 1);
    AddLine(turn * (inner * tip), turn * (outer * tip), color, tag);
}

std::optional<GLLineCache::Line> GLLineCache::GetLine(size_t index, uint8_t tag) const {
    for (size_t i = 0; i + 1 < VertexCount(); i += 2) {
        if (tag && fTags[i] != tag) continue;
        if (index-- == 0) return Line{fPositions[i], fPositions[i + 1]};
    }
    return std::nullopt;
}

void GLLineCache::Render(bool withColors) const { Draw(GL_LINES, withColors); }
