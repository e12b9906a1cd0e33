#include "scene/material/QelPreviewMaterials.h"

#include <algorithm>
#include <span>

#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "records/previews/QelPreviewMaterial.h"
#include "scene/material/QelMaterials.h"
#include "scene/material/QelTextureKeys.h"

namespace {

const QelMaterial* FindReplacement(int32_t index, const QelRenderState& state) {
    if (!state.previewMaterialTable || state.previewMaterialCount < 1) return nullptr;
    const std::span table(state.previewMaterialTable, size_t(state.previewMaterialCount));
    const auto found =
        std::ranges::find(table, uint32_t(index), &QelPreviewMaterial::materialIndex);
    return found == table.end() ? nullptr : found->material;
}

} // namespace

QelMaterial QelMakePreviewMaterial(const QelDisplayList& displayList, int32_t index,
                                   const QelRenderState& state) {
    QelMaterial plain;
    QelInitMaterial(&plain);
    const QelMaterial* listed = QelMaterialListGet(displayList.materials, index);
    const QelMaterial& own = listed ? *listed : plain; // the list may have an empty place
    const QelMaterial* replacement = FindReplacement(index, state);
    QelMaterial copy = replacement ? *replacement : own;
    copy.extension = nullptr;
    if (!replacement) return copy;

    std::fill(std::begin(copy.maps), std::end(copy.maps), QelTextureMatProp{});
    for (const QelMapType slot : {QelBumpMap, QelOpacityMap, QelNormalMap})
        copy.maps[slot] = own.maps[slot];
    copy.transparency = own.transparency;
    if (QelMaterialOpacityUsesDiffuseTexture(&own))
        copy.maps[QelOpacityMap].chunkURange[0] = kQelOpacityFromDiffuseMark;
    return copy;
}
