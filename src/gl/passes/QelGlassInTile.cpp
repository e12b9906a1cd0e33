#include "gl/passes/QelGlassInTile.h"

#include <algorithm>
#include <vector>

#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelPassInput.h"
#include "gl/glass/QelGlassBody.h"
#include "gl/glass/QelGlassView.h"
#include "gl/meshes/QelMeshInTile.h"
#include "gl/passes/QelGLPlanarReflectionRenderer.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"

namespace {

// A mirror, a lens and the eyes of a stereo picture also see bodies that lie beside the tile.
bool SeesBeyondTile(const QelSceneInput& scene) {
    return scene.state->currentRenderSettings.stereoEnabled || scene.state->focalBlur != 0 ||
           QelDoesGroundMirror(scene);
}

} // namespace

bool QelMayShowGlass(const QelPassInput& pass) {
    const std::vector<bool> isGlass = QelGlassView::FindGlass(pass);
    if (std::ranges::count(isGlass, true) == 0 || !pass.scene.displayList) return false;

    const bool seesAll = SeesBeyondTile(pass.scene);
    const auto isOfGlass = [&](const QelMeshFace& face) {
        const size_t material = size_t(std::max(int32_t(face.materialID), 0));
        return material < isGlass.size() && isGlass[material];
    };
    return std::ranges::any_of(
        QelWalkScene(pass.scene.displayList->rootNode), [&](const QelDrawItem& item) {
            const QelMesh& mesh = *item.mesh;
            return item.isVisible && !item.onlyCatchesShadows &&
                   (seesAll || QelMayBeInTile(pass, item)) && mesh.face &&
                   std::any_of(mesh.face, mesh.face + mesh.faces, isOfGlass) &&
                   QelGetGlassBody(mesh).size > 0;
        });
}
