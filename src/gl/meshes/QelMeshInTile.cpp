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
    const QelGLCamera& camera = *pass.view.camera;
    if (!ShowsTile(camera)) return true;
    const std::span<const QelFaceBlock> blocks = pass.caches.Geometry().Blocks(item);
    const QelSSEMatrix toTile =
        camera.GetProjectionMatrix(QelViewPart::kTile) * QelMeshToEye(pass.view, item);
    return blocks.empty() || std::ranges::any_of(blocks, [&](const QelFaceBlock& block) {
               return !QelIsOutsidePicture(block.box, toTile);
           });
}
