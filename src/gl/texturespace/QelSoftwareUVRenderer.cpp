#include "gl/texturespace/QelSoftwareUVRenderer.h"

#include <algorithm>
#include <span>
#include <utility>

#include "gl/frame/QelSceneInput.h"
#include "gl/raster/QelSimpleRasterizer.h"
#include "gl/raster/QelTextureBorders.h"
#include "gl/texturespace/QelUVFaces.h"
#include "gl/texturespace/QelUVMap.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelMaterial.h"
#include "records/QelRenderState.h"
#include "scene/material/QelTextureKeys.h"
#include "scene/textures/QelTextureRequests.h"

namespace {

// The map goes on a little beyond its faces, and is `empty` where there are none.
void Finish(const QelDrawBuffer& map, uint32_t empty) {
    const int height = HeightOf(map.tileRect);
    auto* const pixels = reinterpret_cast<uint32_t*>(map.pixels);
    const std::span<uint32_t> all(pixels, size_t(height) * size_t(WidthOf(map.tileRect)));
    std::vector<uint8_t> covered(all.size());
    std::ranges::transform(all, covered.begin(), [](uint32_t pixel) { return pixel != 0; });
    QelRunOverBorders(map, std::move(covered), 0, height - 1);
    std::ranges::replace(all, 0u, empty);
}

} // namespace

void QelSoftwareUVRenderer::Draw(const QelSceneInput& scene, const QelDrawBuffer& into) {
    constexpr uint32_t kFlatNormal = 0xFF7F7FFF;
    fTriangles.Refresh(scene);
    const QelSimpleRasterizer rasterizer(into);
    if (!fTriangles.Faces().IsEmpty()) return fTriangles.Faces().Render(rasterizer);
    for (const auto& [material, triangles] : fTriangles.MovedFaces())
        if (const QelMaterial* found = QelGetFaceMaterial(scene, material))
            DrawMoved(*scene.state, *found, triangles, rasterizer);
    Finish(into, QelMakesNormalMap(*scene.state) ? kFlatNormal : 0);
}

void QelSoftwareUVRenderer::DrawMoved(const QelRenderState& state, const QelMaterial& material,
                                      const GLTexturedTriangleCache& triangles,
                                      const QelSimpleRasterizer& rasterizer) {
    const auto samplerOf = [](const Image* image) {
        if (!image) return QelSimpleTextureSampler();
        QelDrawBuffer buffer = {};
        buffer.pixels = image->pixels.copy.get();
        buffer.tileRect = {0, 0, image->pixels.height, image->pixels.width};
        return QelSimpleTextureSampler(buffer);
    };
    const QelUVMap map = QelDescribeUVMap(state, material);
    if (!map.normals) {
        const QelVector3 base = map.baseColor * 255;
        return triangles.Render(
            rasterizer, QelUVUnlitTexture{.texture = samplerOf(Find(state, material, map.slot)),
                                          .baseColor = float4(base.x, base.y, base.z, 255),
                                          .asOpacity = map.asOpacity});
    }
    const Image* const bumps = Find(state, material, map.normals->bumpSlot);
    const Image* const normals = Find(state, material, map.normals->normalSlot);
    triangles.Render(rasterizer,
                     QelUVNormalMap{.bumpMap = samplerOf(bumps),
                                    .normalMap = samplerOf(normals),
                                    .usesNormalMap = normals != nullptr,
                                    .strength = bumps ? map.normals->strength : 0,
                                    .stepU = bumps ? 1 / float(bumps->pixels.width) : 0,
                                    .stepV = bumps ? 1 / float(bumps->pixels.height) : 0,
                                    .bumpMatrix = map.normals->bumpMatrix,
                                    .normalMatrix = map.normals->normalMatrix});
}

const QelSoftwareUVRenderer::Image* QelSoftwareUVRenderer::Find(const QelRenderState& state,
                                                                const QelMaterial& material,
                                                                std::optional<QelMapType> slot) {
    const auto key = slot ? QelMaterialGetTextureKey(&material, *slot) : std::nullopt;
    if (!key) return nullptr;
    for (const Image& image : fImages)
        if (QelTextureKeyEquals(image.key, *key)) return &image;

    QelTextureRequest request = QelBuildTextureRequest(*key, &state, 8, 0);
    request.mapSlot = *slot;
    request.forceFullUpdate = 1;
    std::optional<QelHostImage> answer = QelFetchHostImage(request);
    if (!answer) return nullptr;
    QelPreservePixels(&*answer);
    return &fImages.emplace_back(*key, *std::move(answer));
}

void QelSoftwareUVRenderer::ForgetImage(int32_t hostID) {
    std::erase_if(fImages, [hostID](const Image& image) {
        return image.key.fQuillmereID == hostID || image.key.fQuillmereID == ~hostID;
    });
}
