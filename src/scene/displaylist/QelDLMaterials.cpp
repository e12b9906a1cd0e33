#include "scene/displaylist/QelDLMaterials.h"

#include <algorithm>

#include "base/QelAssert.h"
#include "scene/lists/QelRecordList.h"
#include "scene/material/QelMaterials.h"
#include "scene/material/QelTextureKeys.h"

namespace {

constexpr int32_t kNone = -1;

int32_t FindById(const QelDisplayList* displayList, const char* id) {
    if (!displayList || !id) return kNone;
    const QelMaterialList& materials = displayList->materials;
    const auto found = std::find_if(materials.begin(), materials.end(),
                                    [id](QelMaterial* m) { return m && QelIdEquals(m->id, id); });
    return found == materials.end() ? kNone : static_cast<int32_t>(found - materials.begin());
}

} // namespace

int32_t QelDLGetMaterialCount(const QelDisplayList& displayList) {
    return static_cast<int32_t>(displayList.materials.end() - displayList.materials.begin());
}

QelMaterial* QelDLGetMaterial(const QelDisplayList* displayList, int32_t index) {
    return displayList ? QelMaterialListGet(displayList->materials, index) : nullptr;
}

int32_t QelDLFindMaterialByID(const QelDisplayList* displayList, const QelMaterial* material) {
    return FindById(displayList, material ? material->id : nullptr);
}

int32_t QelDLFindMaterialIndexByIDString(const QelDisplayList* displayList, const char* id) {
    return std::max(FindById(displayList, id), 0);
}

int32_t QelDLGetGroundPlaneMaterialIndex(const QelDisplayList* displayList) {
    QEL_ASSERT(displayList, "There is no display list");
    if (!displayList) return kNone;
    const int32_t count = QelDLGetMaterialCount(*displayList);
    for (int32_t index = 0; index < count; ++index) {
        const QelMaterial* material = displayList->materials.first[index];
        if (material && material->isGroundPlaneMaterial) return index;
    }
    return kNone;
}

QelMaterial* QelDLGetGroundPlaneMaterial(const QelDisplayList* displayList) {
    return QelDLGetMaterial(displayList, QelDLGetGroundPlaneMaterialIndex(displayList));
}

std::optional<QelTextureKey> QelDLGetGroundPlaneEnvironmentKey(const QelDisplayList* displayList) {
    return QelMaterialGetTextureKey(QelDLGetGroundPlaneMaterial(displayList),
                                    QelSphereEnvironmentMap);
}

std::optional<QelTextureKey> QelDLGetGroundPlaneIBLTextureKey(const QelDisplayList* displayList) {
    return QelMaterialGetTextureKey(QelDLGetGroundPlaneMaterial(displayList),
                                    QelImageBasedLightingMap);
}

uint32_t QelDLCountMeshTextureMaps(const QelDisplayList& displayList, const QelMesh& mesh) {
    if (!mesh.faceMaterials) return 0;
    const uint32_t count = QelDLGetMaterialCount(displayList);
    uint32_t maps = 0;
    int32_t run = 0; // the mesh's next entry of faceMaterials
    for (uint32_t index = 0; index < count && run < mesh.numFaceMaterials; ++index) {
        if (mesh.faceMaterials[run] != index) continue;
        ++run;
        const QelMaterial* material = displayList.materials.first[index];
        if (!material) continue;
        maps += std::count_if(std::begin(material->maps), std::end(material->maps),
                              [](const QelTextureMatProp& slot) { return slot.map[0] != '\0'; });
    }
    return maps;
}
