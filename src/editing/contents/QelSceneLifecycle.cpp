#include "editing/contents/QelSceneLifecycle.h"

#include <new>

#include "base/QelAssert.h"
#include "editing/animation/QelAnimationNodes.h"
#include "scene/lists/QelExtensionBlocks.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/material/QelMaterials.h"
#include "scene/mesh/QelMeshArrays.h"

// Host and engine share the record and the buffer of its material list, which come from operator
// new. Everything else in a scene comes from the engine allocator.
QelScene* QelAllocSceneRecord() {
    auto* scene = static_cast<QelScene*>(operator new(sizeof(QelScene), std::nothrow));
    if (scene) scene->matPropList = {};
    return scene;
}

QelScene* QelCreateScene() {
    QelScene* scene = QelAllocSceneRecord();
    if (scene) QelSceneInitGlobals(scene);
    return scene;
}

QelScene* QelCreateSceneOrThrow() {
    QelScene* scene = QelCreateScene();
    if (!scene) QelThrowMemoryError();
    return scene;
}

void QelSceneInitGlobals(QelScene* scene) {
    if (!QEL_ASSERT(scene, "There is no scene to initialise")) return;
    const QelMaterialList materials = scene->matPropList;
    *scene = {};
    scene->matPropList = materials;
    strcpy(scene->sceneName, "Scene");
    scene->host68 = 1.0f;
    scene->host336 = 30.0f;
}

void QelFreeSceneRecord(QelScene* scene) {
    if (!scene) return;
    operator delete(scene->matPropList.first);
    operator delete(scene);
}

void QelKillScene(QelScene* scene) {
    if (!scene) return;
    QelReleaseRecords(&scene->lightList);
    QelReleaseRecords(&scene->cameraList);
    QelReleaseRecords(&scene->meshList);
    QelReleaseRecords(&scene->animationList);

    for (QelMaterial* material : scene->matPropList) {
        if (!material) continue;
        QelFreeExtensionBlock(material->extension);
        material->extension = nullptr;
    }
    QelFreeMaterialList(&scene->matPropList);

    QelRelease(&scene->host648);
    if (scene->auxiliaryLists) {
        for (auto& entry : scene->auxiliaryLists->entry)
            QelFreeRecordList(&entry.list);
        QelRelease(&scene->auxiliaryLists);
    }
    QelFreeSceneRecord(scene);
}

void QelSceneReleaseDerivedMeshData(QelScene* scene) {
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        QelRelease(&mesh->normal);
        QelRelease(&mesh->tangent);
        QelRelease(&mesh->binormal);
        QelRelease(&mesh->triangle);
        mesh->normals = mesh->tangents = mesh->binormals = mesh->triangles = 0;
        QelMeshReleaseEdges(mesh);
        QelRelease(&mesh->faceMaterials);
        mesh->numFaceMaterials = 0;
    }
}

void QelSceneClearReservedBlocks(QelScene* scene) {
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next)
        memset(mesh->host752, 0, sizeof(mesh->host752));
    for (QelLight* light = scene->lightList; light; light = light->next)
        memset(light->host480, 0, sizeof(light->host480));
}
