// The picture of QelAcceleratedUVRenderer, made without OpenGL.
#pragma once

#include <deque>
#include <vector>

#include "gl/texturespace/QelUVTriangles.h"
#include "records/QelDrawBuffer.h"
#include "records/QelMapType.h"
#include "records/QelTextureKey.h"

struct QelMaterial;
struct QelRenderState;
struct QelUVMap;

class QelSoftwareUVRenderer {
public:
    // Into bytes, with dense rows from the top down. Clears the tile first.
    void Draw(const QelSceneInput& scene, const QelDrawBuffer& into);

    // The host has other pixels for an image, or has switched it off.
    void ForgetImage(int32_t hostID);

private:
    struct Image {
        QelTextureKey key;
        std::vector<uint8_t> pixels; // the lowest row first
        int width, height;
    };
    // Null without such an image. Images stay where they are while others come.
    const Image* Find(const QelRenderState& state, const QelMaterial& material,
                      std::optional<QelMapType> slot);
    void DrawMoved(const QelRenderState& state, const QelMaterial& material,
                   const GLTexturedTriangleCache& triangles, const QelSimpleRasterizer& rasterizer);

    QelUVTriangles fTriangles;
    std::deque<Image> fImages;
};
