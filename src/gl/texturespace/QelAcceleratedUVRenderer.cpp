#include "gl/texturespace/QelAcceleratedUVRenderer.h"

#include <GL/glew.h>

#include "gl/cache/QelGLCacher.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/frame/QelPassInput.h"
#include "gl/raster/QelTextureBorders.h"
#include "gl/textures/QelHostImage.h"
#include "gl/textures/QelTextureUpload.h"
#include "gl/texturespace/QelUVMap.h"
#include "gl/texturespace/QelUnitSquare.h"
#include "records/QelRenderState.h"

QelAcceleratedUVRenderer::~QelAcceleratedUVRenderer() { QelDeleteTexture(&fNoImage); }

void QelAcceleratedUVRenderer::Draw(const QelPassInput& pass) {
    if (fTriangles.Refresh(pass.scene)) fTriangles.Upload();
    const QelUnitSquare square(pass);
    if (!fTriangles.Faces().IsEmpty()) return fTriangles.Faces().Render();

    // The outlines first: what the faces leave of them lets the map run over its borders.
    glLineWidth(2 * kQelBorderWidth);
    for (const GLenum part : {GL_LINE, GL_FILL}) {
        glPolygonMode(GL_FRONT_AND_BACK, part);
        for (const auto& [material, triangles] : fTriangles.MovedFaces())
            if (const QelGLCachedMaterial* cached = pass.caches.Materials().Get(material))
                triangles.Render(MakeLook(pass, *cached));
    }
    glUseProgram(0);
    QelGLErrorCheckpoint();
}

QelTexturedLook QelAcceleratedUVRenderer::MakeLook(const QelPassInput& pass,
                                                   const QelGLCachedMaterial& material) {
    const QelUVMap map = QelDescribeUVMap(*pass.scene.state, *material.material);
    const auto find = [&](std::optional<QelMapType> slot) {
        return slot ? material.maps[*slot].get() : nullptr;
    };
    const auto nameOf = [&](const QelGLCachedTexture* image) {
        return image ? image->GLID() : NoImage();
    };
    QelTexturedLook look;
    look.nearest = pass.scene.state->currentRenderSettings.uvRenderFlag;
    if (!map.normals) {
        look.program = fPrograms.UnlitTexture();
        look.texture = nameOf(find(map.slot));
        look.baseColor = map.baseColor;
        look.asOpacity = map.asOpacity;
        return look;
    }
    const QelGLCachedTexture* const bumps = find(map.normals->bumpSlot);
    const QelGLCachedTexture* const normals = find(map.normals->normalSlot);
    look.program = fPrograms.NormalMap();
    look.bump = {.bumpTexture = nameOf(bumps),
                 .normalTexture = nameOf(normals),
                 .usesNormalMap = normals != nullptr,
                 .strength = bumps ? map.normals->strength : 0,
                 .stepU = bumps ? 1 / float(bumps->Width()) : 0,
                 .stepV = bumps ? 1 / float(bumps->Height()) : 0,
                 .bumpMatrix = map.normals->bumpMatrix,
                 .normalMatrix = map.normals->normalMatrix};
    return look;
}

uint32_t QelAcceleratedUVRenderer::NoImage() {
    if (fNoImage != kQelGLNoObject) return fNoImage;
    constexpr uint8_t kTransparent[4] = {};
    QelHostImage image;
    image.pixels = kTransparent;
    image.width = image.height = image.rowPixels = 1;
    return fNoImage = QelUploadTexture(image);
}
