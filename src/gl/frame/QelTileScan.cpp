/*
 * Lists the meshes whose screen rectangle, as the host gives it, meets the current tile. The walk
 * over the display list keeps a mesh when its rectangle is unknown, so doubt costs drawing time
 * but never a hole in the picture. No result means that tiles don't apply, whereas an empty list
 * means that this tile shows no mesh.
 */
#include "gl/frame/QelTileScan.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "gl/frame/QelSceneInput.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelDrawBuffer.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"

namespace {

// Lines and points reach beyond their mesh.
float RoomAround(const QelRenderState& state) {
    float widest = 0;
    for (const QelRenderSettings* side :
         {&state.currentRenderSettings, &state.contextRenderSettings}) {
        if (side->render_edges) widest = std::max(widest, side->lineWidth);
        if (side->render_points) widest = std::max(widest, side->pointSize);
    }
    return widest / 2;
}

// Where the host says that the mesh lies in the document. None: it doesn't say.
std::optional<QelRect> FindScreenRect(const QelMesh& mesh, int32_t documentHeight, float room) {
    // The box counts upwards from the bottom of the document, the result downwards from its top.
    // In a document 1000 high, y from 100 to 200 without room becomes top 800 and bottom 900.
    const auto box = std::bit_cast<QelBoundingBox9>(mesh.host752);
    if (!(box.xMin < box.xMax && box.yMin < box.yMax)) return std::nullopt;
    // A pixel that the mesh only touches shows it, too.
    const auto pixel = [](float value) { return int32_t(std::clamp(value, -1e9f, 1e9f)); };
    return QelRect{
        documentHeight - pixel(std::ceil(box.yMax + room)), pixel(std::floor(box.xMin - room)),
        documentHeight - pixel(std::floor(box.yMin - room)), pixel(std::ceil(box.xMax + room))};
}

} // namespace

std::optional<QelMeshesInTile> QelFindMeshesInTile(const QelSceneInput& scene,
                                                   const QelDrawBuffer& buffer) {
    if (!scene.scene || !scene.scene->tiledRender || !scene.displayList) return std::nullopt;
    const QelRect& document = buffer.allTileRect;
    const float room = RoomAround(*scene.state);
    QelMeshesInTile meshes;
    for (const QelDLNode* node : QelDLWalk(scene.displayList->rootNode)) {
        const QelMesh* mesh = QelDLModelOf(*node);
        if (!mesh) continue;
        const auto place = FindScreenRect(*mesh, HeightOf(document), room);
        if (!place || Intersection(*place, buffer.tileRect)) meshes.push_back(mesh);
    }
    // Several nodes may share a mesh, and unique() only finds neighbours, so sorting comes first.
    std::ranges::sort(meshes);
    const auto repeated = std::ranges::unique(meshes);
    meshes.erase(repeated.begin(), repeated.end());
    return meshes;
}
