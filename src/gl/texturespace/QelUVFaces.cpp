#include "gl/texturespace/QelUVFaces.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelMaterial.h"
#include "records/QelRenderState.h"
#include "scene/contents/QelSceneQueries.h"
#include "scene/displaylist/QelDLMaterials.h"

namespace {

float ShiftIntoUnit(float least, float most) {
    if (most > 0 && least < 1) return 0;
    return -std::floor((least + most) / 2);
}

} // namespace

QelMapPlacement::QelMapPlacement(const QelTextureMatProp& map) {
    if (!map.map[0]) return;
    // A scale of -1 flips the texture in its place.
    const auto flips = [](float scale) { return std::fabs(scale + 1) < 1e-6f; };
    fScale = {map.uScale, map.vScale};
    fOffset = {flips(map.uScale) ? 1 : map.uOffset, flips(map.vScale) ? 1 : map.vOffset};
}

const QelMaterial* QelGetFaceMaterial(const QelSceneInput& scene, int32_t material) {
    return scene.displayList ? QelDLGetMaterial(scene.displayList, material)
                             : QelSceneGetMaterial(scene.scene, material);
}

QelMapPlacement QelGetPaintedPlacement(const QelSceneInput& scene, int32_t material) {
    const QelMaterial* found = QelGetFaceMaterial(scene, material);
    const int32_t slot = scene.state->textureType;
    const bool hasMap = found && slot >= 0 && slot < kMax3DMapTypes;
    if (!QEL_ASSERT(hasMap, "Bad material/textureType in UV Rendering")) return {};
    return QelMapPlacement(found->maps[slot]);
}

std::optional<QelTriangleUV> QelGetTriangleUV(const QelMesh& mesh, const QelMeshFace& face,
                                              const QelFaceTriangle& corners) {
    if (!face.textures || !mesh.texture) return std::nullopt;
    QelTriangleUV triangle;
    for (int i = 0; i < 3; ++i) {
        if (corners[i] >= uint32_t(face.numPoints)) return std::nullopt;
        const uint32_t index = face.textures[corners[i]];
        if (index >= uint32_t(mesh.textures)) return std::nullopt;
        triangle[i] = mesh.texture[index];
    }
    return triangle;
}

QelVector2 QelShiftIntoUnitSquare(const QelVector2& least, const QelVector2& most) {
    return {ShiftIntoUnit(least.x, most.x), ShiftIntoUnit(least.y, most.y)};
}

QelTriangleUV QelMoveIntoUnitSquare(const QelTriangleUV& triangle) {
    const auto& [a, b, c] = triangle;
    const QelVector2 shift =
        QelShiftIntoUnitSquare({std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y})},
                               {std::max({a.x, b.x, c.x}), std::max({a.y, b.y, c.y})});
    return {a + shift, b + shift, c + shift};
}
