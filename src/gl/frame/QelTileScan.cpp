#include "gl/frame/QelTileScan.h"

#include <algorithm>
#include <bit>

#include "gl/frame/QelSceneInput.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelDrawBuffer.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"

namespace {

// Where the host says that the mesh lies in the document. None: it doesn't say.
std::optional<QelRect> FindScreenRect(const QelMesh& mesh, int32_t documentHeight) {
    const auto box = std::bit_cast<QelBoundingBox9>(mesh.host752);
    if (!(box.xMin < box.xMax && box.yMin < box.yMax)) return std::nullopt;
    const auto pixel = [](float value) { return int32_t(std::clamp(value, -1e9f, 1e9f)); };
    return QelRect{documentHeight - pixel(box.yMax), pixel(box.xMin),
                   documentHeight - pixel(box.yMin), pixel(box.xMax)};
}

} // namespace

std::optional<QelMeshesInTile> QelFindMeshesInTile(const QelSceneInput& scene,
                                                   const QelDrawBuffer& buffer) {
    if (!scene.scene || !scene.scene->tiledRender || !scene.displayList) return std::nullopt;
    const QelRect& document = buffer.allTileRect;
    QelMeshesInTile meshes;
    for (const QelDLNode* node : QelDLWalk(scene.displayList->rootNode)) {
        const QelMesh* mesh = QelDLModelOf(*node);
        if (!mesh) continue;
        const auto place = FindScreenRect(*mesh, document.bottom - document.top);
        if (!place || Intersection(*place, buffer.tileRect)) meshes.push_back(mesh);
    }
    std::ranges::sort(meshes);
    const auto repeated = std::ranges::unique(meshes);
    meshes.erase(repeated.begin(), repeated.end());
    return meshes;
}
