// Flat coloured triangles in a plane, in a third of the room that others take: the faces of a whole
// scene, laid out in texture space.
#pragma once

#include "gl/draw/GLVertexCache.h"

class QelSimpleRasterizer;

class GLFlatTriangleCache : public GLVertexStreams<QelFlatVertices> {
public:
    void AddTriangle(const QelVector2 (&corners)[3], const Color& color);

    void Render(bool withColors = true) const;
    // The same without OpenGL, as places in the unit square. For destinations of 8-bit channels.
    void Render(const QelSimpleRasterizer& rasterizer) const;
};
