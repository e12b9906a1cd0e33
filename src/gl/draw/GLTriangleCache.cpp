#include "gl/draw/GLTriangleCache.h"

#include <GL/gl.h>

#include <algorithm>
#include <array>

#include "base/QelAssert.h"
#include "gl/draw/QelUnitCircle.h"
#include "math/QelSSEVector.h"
#include "math/QelVector.h"
#include "math/views/QelViewMatrices.h"

namespace {

float4 Projected(const QelSSEMatrix& m, const float4& p) {
    const float4 q = m * p;
    return q * (1 / q.w);
}

} // namespace

void GLTriangleCache::AddTriangle(const float4& p0, const float4& p1, const float4& p2,
                                  const float4& color, uint8_t tag) {
    AddVertex(p0, color, tag);
    AddVertex(p1, color, tag);
    AddVertex(p2, color, tag);
}

void GLTriangleCache::AddTriangle(const QelSSEMatrix& m, const float4& p0, const float4& p1,
                                  const float4& p2, const float4& color, uint8_t tag) {
    AddTriangle(Projected(m, p0), Projected(m, p1), Projected(m, p2), color, tag);
}

void GLTriangleCache::AddQuad(const float4 (&corners)[4], const float4& color, uint8_t tag,
                              float inset) {
    if (color.w < 0.001f) return;
    std::array<float4, 4> moved;
    for (int i = 0; i < 4; ++i) {
        moved[i] = corners[i];
        if (inset < 1e-12f) continue;
        const std::optional<float4> before = TryNormalize(corners[(i + 3) % 4] - corners[i]);
        const std::optional<float4> after = TryNormalize(corners[(i + 1) % 4] - corners[i]);
        if (before && after) moved[i] += (*before + *after) * inset;
    }
    AddTriangle(moved[0], moved[1], moved[2], color, tag);
    AddTriangle(moved[0], moved[2], moved[3], color, tag);
}

void GLTriangleCache::AddQuad(const QelSSEMatrix& m, const float4 (&corners)[4],
                              const float4& color, uint8_t tag) {
    AddQuad({Projected(m, corners[0]), Projected(m, corners[1]), Projected(m, corners[2]),
             Projected(m, corners[3])},
            color, tag);
}

void GLTriangleCache::AddDisc(const QelSSEMatrix& m, int degreesPerSegment, const float4& color,
                              uint8_t tag) {
    const float step = QelDegToRad(float(degreesPerSegment));
    if (!(step > 0)) return;
    for (float angle = 0; angle + step <= kQelFullCircle; angle += step)
        AddTriangle(m, float4(0, 0, 0, 1), QelUnitCirclePoint(angle),
                    QelUnitCirclePoint(angle + step), color, tag);
}

void GLTriangleCache::AddRingSector(const QelSSEMatrix& inner, const QelSSEMatrix& outer,
                                    float start, float sweep, int degreesPerSegment,
                                    const float4& color, uint8_t tag) {
    const QelArc arc(start, sweep, degreesPerSegment);
    for (int i = 0; i < arc.segments; ++i) {
        const float4 a = arc.At(i), b = arc.At(i + 1);
        AddQuad({inner * a, outer * a, outer * b, inner * b}, color, tag);
    }
}

void GLTriangleCache::AddArrow(const QelSSEMatrix& m, const Arrow& arrow, const float4& color,
                               uint8_t tag) {
    QEL_ASSERT(arrow.thickness > 0 && arrow.thickness < 1,
               "The arrow's thickness isn't between 0 and 1");
    QEL_ASSERT(arrow.width > 0 && arrow.width < 1 && arrow.width >= arrow.thickness,
               "The arrow's head is narrower than its shaft or wider than 1");
    QEL_ASSERT(arrow.headLength > 0 && arrow.headLength < 1,
               "The arrow's head isn't between 0 and 1 long");
    const float half = arrow.thickness / 2, neck = 1 - arrow.headLength;
    AddQuad(m, {{0, half, 0, 1}, {neck, half, 0, 1}, {neck, -half, 0, 1}, {0, -half, 0, 1}}, color,
            tag);
    AddTriangle(m, float4(neck, arrow.width, 0, 1), float4(1, 0, 0, 1),
                float4(neck, -arrow.width, 0, 1), color, tag);
}

void GLTriangleCache::AddWedge(const QelSSEMatrix& m, float scale, float degrees,
                               const float4& color, uint8_t tag, float outset) {
    const float4 right = QelUnitCirclePoint(QelDegToRad(-30));
    const float4 left = QelUnitCirclePoint(QelDegToRad(30));
    const QelTrianglePoints corners = {float4(0, 0, 0, 1), right, left};
    const QelTrianglePoints grown = Inflated(corners, outset).value_or(corners);
    const QelSSEMatrix place = RotationZ(QelDegToRad(degrees)) *
                               Translation(ToVector3(m * float4(1, 0, 0, 1))) *
                               QelSSEMatrix::Scaling(scale, scale, scale);
    AddTriangle(place, grown[0], grown[1], grown[2], color, tag);
}

void GLTriangleCache::AddParabolaFan(const QelSSEMatrix& m, const float4& color) {
    const auto at = [&m](int i) {
        const float x = float(i) / 4;
        return m * float4(x, x * x - 1, 0, 1);
    };
    for (int i = -4; i < 4; ++i)
        AddTriangle(m, m * float4(0, 0, 0, 1), at(i), at(i + 1), color);
}

void GLTriangleCache::AddFan(const QelSSEMatrix& m, const float4& centre,
                             std::span<const float4> points, std::span<const bool> flags,
                             const float4& color) {
    const size_t count = std::min(points.size(), flags.size());
    for (size_t i = 0; i < count; ++i) {
        const size_t next = (i + 1) % count;
        if (flags[i] && flags[next]) AddTriangle(m, centre, points[next], points[i], color);
    }
}

void GLTriangleCache::Render(bool withColors) const { Draw(GL_TRIANGLES, withColors); }
