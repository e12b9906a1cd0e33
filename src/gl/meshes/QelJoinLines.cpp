#include "gl/meshes/QelJoinLines.h"

#include <GL/glew.h>

#include <algorithm>
#include <vector>

#include "gl/context/QelGLGuards.h"
#include "gl/draw/QelGLVertexBuffer.h"

namespace {

// Each once, or soft rims would add up.
std::vector<uint32_t> WithoutRepeats(std::span<const uint32_t> vertices) {
    std::vector<bool> isKnown(size_t(std::ranges::max(vertices)) + 1);
    std::vector<uint32_t> once;
    for (const uint32_t vertex : vertices) {
        if (!isKnown[vertex]) once.push_back(vertex);
        isKnown[vertex] = true;
    }
    return once;
}

} // namespace

void QelDrawJoinedLines(const QelGLVertexBuffer& buffer, std::span<const uint32_t> vertices) {
    if (vertices.empty()) return;
    buffer.DrawPrimitives(GL_LINES, vertices);
    QelJoinLines([&] { buffer.DrawPrimitives(GL_POINTS, WithoutRepeats(vertices)); });
}

void QelJoinLines(const std::function<void()>& drawDots) {
    constexpr GLfloat kNotched = 2; // pixels
    GLfloat width = 0;
    glGetFloatv(GL_LINE_WIDTH, &width);
    // Lines that are read as numbers aren't blended, and stay as hard as they are.
    if (width < kNotched || !glIsEnabled(GL_BLEND)) return;
    const QelGLAttributeGuard attributes(GL_POINT_BIT);
    glEnable(GL_POINT_SMOOTH);
    glPointSize(width);
    drawDots();
}
