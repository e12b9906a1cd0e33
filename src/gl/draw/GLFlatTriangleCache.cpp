#include "gl/draw/GLFlatTriangleCache.h"

#include <GL/gl.h>

#include "gl/raster/QelSimpleRasterizer.h"

void GLFlatTriangleCache::AddTriangle(const QelVector2 (&corners)[3], const Color& color) {
    for (const QelVector2& corner : corners)
        AddVertex(corner, color);
}

void GLFlatTriangleCache::Render(bool withColors) const { Draw(GL_TRIANGLES, withColors); }

void GLFlatTriangleCache::Render(const QelSimpleRasterizer& rasterizer) const {
    for (size_t i = 0; i + 2 < VertexCount(); i += 3) {
        const auto [red, green, blue] = fColors[i];
        const uint32_t pixel = QelPackColor(float4(red, green, blue, 255));
        std::array<QelRasterVertex<0>, 3> corners;
        for (size_t c = 0; c < 3; ++c)
            corners[c] = {fPositions[i + c].x, fPositions[i + c].y, {}};
        rasterizer.Draw(std::span<const QelRasterVertex<0>>(corners),
                        [pixel](const std::array<float4, 0>&, uint8_t* out) {
                            *reinterpret_cast<uint32_t*>(out) = pixel;
                        });
    }
}
