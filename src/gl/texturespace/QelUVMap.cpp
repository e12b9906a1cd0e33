#include "gl/texturespace/QelUVMap.h"

#include <algorithm>

#include "math/views/QelViewMatrices.h"
#include "records/QelMaterial.h"
#include "records/QelRenderState.h"
#include "records/QelUVPaintOptions.h"
#include "scene/material/QelTextureKeys.h"

namespace {

// What stands in for the image of a slot that has none.
QelVector3 GetBaseColor(const QelMaterial& material, int32_t slot) {
    const auto grey = [](float value) { return QelVector3{value, value, value}; };
    switch (slot) {
        case QelDiffuseMap:
            return material.diffuse;
        case QelSpecularColorMap:
            return material.specular;
        case QelOpacityMap:
            return grey(1 - material.transparency);
        case QelSpecularExponentMap:
            return grey(material.shininess);
        case QelSelfIlluminationMap:
            return material.emissive;
        case QelReflectivityMap:
            return grey(material.reflection);
        case QelNormalMap:
            return {0.5f, 0.5f, 1};
        default:
            return {0, 0, 0};
    }
}

std::optional<QelMapType> FindImage(const QelRenderState& state, const QelMaterial& material,
                                    int32_t slot) {
    if (slot < 0 || slot >= kMax3DMapTypes) return std::nullopt;
    const std::optional<QelTextureKey> key = QelMaterialGetTextureKey(&material, slot);
    if (!key || key->fQuillmereID < 0) return std::nullopt;
    const QelUVPaintOptions* options = state.paintTextureRecord;
    if (const QelTextureIDList* excluded = options ? options->excludedTextureIDs : nullptr)
        if (std::find(excluded->begin(), excluded->end(), uint32_t(key->fQuillmereID)) !=
            excluded->end())
            return std::nullopt;
    return QelMapType(slot);
}

} // namespace

bool QelMakesNormalMap(const QelRenderState& state) {
    return state.textureType == QelBumpMap && state.paintTextureRecord &&
           state.paintTextureRecord->bumpToNormalMap;
}

QelUVMap QelDescribeUVMap(const QelRenderState& state, const QelMaterial& material) {
    QelUVMap map;
    if (!QelMakesNormalMap(state)) {
        map.slot = FindImage(state, material, state.textureType);
        map.baseColor = GetBaseColor(material, state.textureType);
        map.asOpacity =
            state.textureType == QelOpacityMap && QelMaterialOpacityUsesDiffuseTexture(&material);
        return map;
    }
    const QelUVPaintOptions& options = *state.paintTextureRecord;
    QelUVMap::Normals& normals = map.normals.emplace();
    if (!options.ignoreBumpMap) normals.bumpSlot = FindImage(state, material, QelBumpMap);
    if (options.useNormalMap) normals.normalSlot = FindImage(state, material, QelNormalMap);
    if (normals.bumpSlot) {
        normals.strength = material.maps[QelBumpMap].strength;
        normals.bumpMatrix = QelComputeTextureMatrix(&material.maps[QelBumpMap]);
    }
    if (normals.normalSlot)
        normals.normalMatrix = QelComputeTextureMatrix(&material.maps[QelNormalMap]);
    return map;
}
