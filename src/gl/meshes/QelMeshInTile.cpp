#include "gl/meshes/QelMeshInTile.h"

#include <algorithm>
#include <array>

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/frame/QelPassInput.h"
#include "math/shapes/QelRectangle.h"

namespace {

bool ShowsTile(const QelGLCamera& camera) {
    const QelRect tile = camera.GetTileRect(), picture = camera.GetViewRect();
    return WidthOf(tile) < WidthOf(picture) || HeightOf(tile) < HeightOf(picture);
}

QelSSEMatrix MeshToTile(const QelPassInput& pass, const QelDrawItem& item) {
    return pass.view.camera->GetProjectionMatrix(QelViewPart::kTile) *
           QelMeshToEye(pass.view, item);
}

} // namespace

bool QelIsOutsidePicture(const QelSSEBoundingBox& box, const QelSSEMatrix& toClip) {
    std::array<bool, 4> isBeside = {true, true, true, true};
    for (int corner = 0; corner < 8; corner++) { // without a division, as OpenGL clips
        const float4 place = toClip * box.Corner(corner);
        isBeside[0] &= place.x < -place.w;
        isBeside[1] &= place.x > place.w;
        isBeside[2] &= place.y < -place.w;
        isBeside[3] &= place.y > place.w;
    }
    return std::ranges::count(isBeside, true) > 0;
}

bool QelMayBeInTile(const QelPassInput& pass, const QelDrawItem& item) {
    if (!ShowsTile(*pass.view.camera)) return true;
    const std::span<const QelFaceBlock> blocks = pass.caches.Geometry().Blocks(item);
    const QelSSEMatrix toTile = MeshToTile(pass, item);
    return blocks.empty() || std::ranges::any_of(blocks, [&](const QelFaceBlock& block) {
               return !QelIsOutsidePicture(block.box, toTile);
           });
}

QelViewWindow QelWindowAround(const QelPassInput& pass, const QelDrawItem& item) {
    const std::span<const QelFaceBlock> blocks = pass.caches.Geometry().Blocks(item);
    if (blocks.empty()) return {};
    const QelSSEMatrix toTile = MeshToTile(pass, item);
    QelViewWindow window = {1, 1, 0, 0};
    for (const QelFaceBlock& block : blocks)
        for (int corner = 0; corner < 8; corner++) {
            const float4 place = toTile * block.box.Corner(corner);
            if (!(place.w > 0)) return {}; // it may be anywhere
            const float x = 0.5f + 0.5f * place.x / place.w, y = 0.5f + 0.5f * place.y / place.w;
            window = {std::min(window.x0, x), std::min(window.y0, y), std::max(window.x1, x),
                      std::max(window.y1, y)};
        }
    return window;
}
