#include "editing/operations/QelDefaultContents.h"

#include <algorithm>

#include "editing/animation/QelAnimationNodes.h"
#include "editing/operations/QelGroundPlaneMesh.h"
#include "editing/operations/QelSceneMaterials.h"
#include "scene/contents/QelSceneQueries.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelRecordList.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

constexpr uint32_t kNoMaterial = 0xFFFFFFFF;

// Faces whose material doesn't exist get the last one. They take it now, before another is added.
void SettleFaceMaterials(QelScene* scene) {
    const int last = QelSceneGetMaterialCount(*scene) - 1;
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next)
        for (QelMeshFace& face : QelMeshGetFaces(*mesh))
            face.materialID = std::clamp(face.materialID, 0, last);
}

// A flat black that lets everything but the shadows through.
bool MakeGroundPlaneMaterial(QelScene* scene) {
    if (!QelSceneEnsureMaterial(scene)) return false;
    SettleFaceMaterials(scene);
    QelMaterial* material = QelSceneAddMaterial(scene, "Ground Plane Material");
    if (!material) return false;
    material->ambient = material->specular = {1, 1, 1};
    material->diffuse = {0, 0, 0};
    material->transparency = 0.4f;
    material->reflection = 0;
    material->isGroundPlaneMaterial = 1;
    return true;
}

} // namespace

void QelSceneAddDefaultLights(QelScene* scene) {
    for (const QelLight* light = scene->lightList; light; light = light->next) {
        if (light->type != kQelLightNew) return;
    }
    const QelVector3 direction = scene->upAxis == kQelZUp ? QelVector3{-0.0744f, 0.8f, -0.593f}
                                                          : QelVector3{-0.0744f, -0.593f, -0.801f};
    QelAddInfiniteLight(&scene->lightList, direction, {1, 1, 1}, false, 0.9f, 0);
    QelLight* surroundings = QelCreateImageBasedLight(scene->upAxis, {0.1f, 0.1f, 0.1f}, false, 1);
    if (surroundings) QelAppendRecord(&scene->lightList, surroundings);
}

void QelSceneAddGroundPlane(QelScene* scene, const QelBoundingBox9& box) {
    constexpr float kSizeFactor = 16;
    if (!QelSceneFindGroundPlaneMaterial(scene) && !MakeGroundPlaneMaterial(scene))
        QelThrowMemoryError();
    const auto material = int32_t(QelSceneFindGroundPlaneMaterialIndex(scene));
    QelMesh* mesh = QelCreateGroundPlaneMesh(box, scene->upAxis, kSizeFactor, material, true);
    QelAnimation* node = QelCreateAnimation();
    if (!node) {
        QelReleaseRecord(mesh);
        QelThrowMemoryError();
    }
    memcpy(node->name, mesh->name, sizeof(node->name));
    memcpy(node->secondName, mesh->name, sizeof(node->secondName));
    node->nodeId = 1 + QelAnimationMaxNodeId(scene->animationList);
    node->parentId = kQelNoAnimationParent;
    QelAppendRecord(&scene->meshList, mesh);
    QelAppendRecord(&scene->animationList, node);
}

QelMesh* QelSceneFindGroundPlane(const QelScene& scene) {
    QelMesh* mesh = scene.meshList;
    while (mesh && mesh->meshKind != kQelMeshGroundPlane)
        mesh = mesh->next;
    return mesh;
}

QelMaterial* QelSceneGetGroundPlaneMaterial(const QelScene& scene) {
    const QelMesh* mesh = QelSceneFindGroundPlane(scene);
    return mesh && mesh->face ? QelSceneGetMaterial(&scene, mesh->face[0].materialID) : nullptr;
}

QelMaterial* QelSceneFindGroundPlaneMaterial(const QelScene* scene) {
    return scene ? QelSceneGetMaterial(scene, int(QelSceneFindGroundPlaneMaterialIndex(scene)))
                 : nullptr;
}

uint32_t QelSceneFindGroundPlaneMaterialIndex(const QelScene* scene) {
    if (!scene) return 0;
    const QelMaterialList& list = scene->matPropList;
    for (QelMaterial* const* entry = list.first; entry != list.last; ++entry) {
        if (*entry && (*entry)->isGroundPlaneMaterial) return uint32_t(entry - list.first);
    }
    return kNoMaterial;
}
