// The picture of QelAcceleratedUVRenderer, made without OpenGL.
#pragma once

#include <deque>
#include <optional>

#include "gl/textures/QelHostImage.h"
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
        QelHostImage pixels;
    };
    // Null without such an image. Images stay where they are while others come.
    const Image* Find(const QelRenderState& state, const QelMaterial& material,
                      std::optional<QelMapType> slot);
    void DrawMoved(const QelRenderState& state, const QelMaterial& material,
                   const GLTexturedTriangleCache& triangles, const QelSimpleRasterizer& rasterizer);

    QelUVTriangles fTriangles;
    std::deque<Image> fImages;
};
