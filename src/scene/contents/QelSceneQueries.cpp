#include "scene/contents/QelSceneQueries.h"

#include <algorithm>

#include "base/QelAssert.h"
#include "scene/lists/QelRecordList.h"
#include "scene/material/QelMaterials.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

constexpr size_t kMapNameLength = 2047;

template <class Matches>
QelMaterial* FindMaterial(const QelScene& scene, Matches matches) {
    for (QelMaterial* material : scene.matPropList) {
        if (material && matches(*material)) return material;
    }
    return nullptr;
}

// The index of the first matching mesh, or the number of meshes.
template <class Matches>
int FindMeshIndex(const QelScene& scene, Matches matches) {
    int index = 0;
    for (const QelMesh* mesh = scene.meshList; mesh && !matches(*mesh); mesh = mesh->next)
        ++index;
    return index;
}

bool EndsWith(const char (&text)[2048], const char* end, size_t endLength) {
    const size_t length = strnlen(text, sizeof(text));
    return length >= endLength && !memcmp(text + length - endLength, end, endLength);
}

} // namespace

int QelSceneCountMeshes(const QelScene& scene) {
    return FindMeshIndex(scene, [](const QelMesh&) { return false; });
}

QelMesh* QelSceneGetMeshByIndex(const QelScene& scene, int index) {
    if (index < 0) return nullptr;
    QelMesh* mesh = scene.meshList;
    while (mesh && index-- > 0)
        mesh = mesh->next;
    return mesh;
}

QelMesh* QelSceneFindMeshByName(const QelScene& scene, const char* name) {
    return QelFindRecordByName(&scene.meshList, name);
}

int QelSceneFindMeshIndexByName(const QelScene& scene, const char* name) {
    return FindMeshIndex(
        scene, [=](const QelMesh& mesh) { return !strncmp(mesh.name, name, kQelNameLength); });
}

int QelSceneFindMeshIndexById(const QelScene& scene, const char* id) {
    return FindMeshIndex(scene, [=](const QelMesh& mesh) { return QelIdEquals(mesh.meshID, id); });
}

int QelSceneGetMaterialCount(const QelScene& scene) {
    return QelSafeCastToInt32(uint64_t(scene.matPropList.last - scene.matPropList.first));
}

QelMaterial* QelSceneGetMaterial(const QelScene* scene, int index) {
    return scene ? QelMaterialListGet(scene->matPropList, index) : nullptr;
}

QelMaterial* QelSceneFindMaterialByName(const QelScene* scene, const char* name) {
    if (!scene || !name) return nullptr;
    // The material has only the start of a longer name.
    return FindMaterial(*scene, [=](const QelMaterial& material) {
        return !strncmp(material.name, name, kQelNameLength - 1);
    });
}

QelMaterial* QelSceneFindMaterialById(const QelScene* scene, const char* id) {
    if (!scene || !id) return nullptr;
    return FindMaterial(*scene,
                        [=](const QelMaterial& material) { return QelIdEquals(material.id, id); });
}

int QelSceneFindMaterialIndexByName(const QelScene* scene, const char* name) {
    if (!scene || !name) return 0;
    const QelMaterial* material = QelSceneFindMaterialByName(scene, name);
    if (!material) return -1;
    const QelMaterialList& list = scene->matPropList;
    return int(std::find(list.first, list.last, material) - list.first);
}

bool QelSceneMaterialIsTransparent(const QelScene& scene, int materialIndex) {
    QEL_ASSERT(materialIndex >= 0 && materialIndex < QelSceneGetMaterialCount(scene),
               "The scene has no such material", materialIndex);
    const QelMaterial* material = QelSceneGetMaterial(&scene, materialIndex);
    return material && (material->transparency > 0 || material->maps[QelOpacityMap].map[0]);
}

void* QelSceneFindObjectByName(const QelScene& scene, const char* name) {
    if (void* camera = QelFindRecordByName(&scene.cameraList, name)) return camera;
    if (void* node = QelFindRecordByName(&scene.animationList, name)) return node;
    if (void* light = QelFindRecordByName(&scene.lightList, name)) return light;
    if (void* material = QelSceneFindMaterialByName(&scene, name)) return material;
    return QelFindRecordByName(&scene.meshList, name);
}

void* QelSceneFindObjectById(const QelScene& scene, const char* id) {
    using enum QelRecordKind;
    if (void* camera = QelFindRecordById(&scene.cameraList, Camera, id)) return camera;
    if (void* node = QelFindRecordById(&scene.animationList, AnimationNode, id)) return node;
    if (void* light = QelFindRecordById(&scene.lightList, Light, id)) return light;
    if (void* material = QelSceneFindMaterialById(&scene, id)) return material;
    return QelFindRecordById(&scene.meshList, Mesh, id);
}

QelMesh* QelSceneFindMeshUsingTexture(const QelScene& scene, const char* textureFile, int slot) {
    if (!QEL_ASSERT(slot >= 0 && slot < kMax3DMapTypes, "Bad Texture Type Index!", slot))
        return nullptr;
    for (QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next) {
        if (!QEL_ASSERT(mesh->faces > 0 && mesh->face, "Bad Mesh: No faces!")) continue;
        const QelMaterial* material = QelSceneGetMaterial(&scene, mesh->face[0].materialID);
        if (material && !strncmp(material->maps[slot].map, textureFile, kMapNameLength))
            return mesh;
    }
    return nullptr;
}

std::optional<QelTextureMapPlace> QelSceneFindTextureMap(const QelScene& scene, const char* name) {
    const size_t length = strlen(name);
    for (QelMaterial* material : scene.matPropList) {
        for (int slot = 0; material && slot < kMax3DMapTypes; ++slot) {
            const auto& map = material->maps[slot].map;
            if (map[0] && EndsWith(map, name, length)) return QelTextureMapPlace{material, slot};
        }
    }
    return std::nullopt;
}

bool QelSceneHasPointsOrSeveralMeshes(const QelScene& scene) {
    const QelMesh* first = scene.meshList;
    return first && (first->next || (first->faces == 0 && first->vertices > 0));
}

int QelSceneGetMaxFacePointCount(const QelScene& scene) {
    int largest = 0;
    for (const QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next) {
        for (const QelMeshFace& face : QelMeshGetFaces(*mesh))
            largest = std::max(largest, face.numPoints);
    }
    return largest;
}

uint64_t QelSceneGetVertexBufferSize(const QelScene& scene) {
    uint64_t bytes = 0;
    for (const QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next)
        bytes += QelMeshGetVertexBufferSize(mesh);
    return bytes;
}
