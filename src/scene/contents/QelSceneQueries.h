// Looks things up in a scene without changing it. If a name or id occurs twice, the first match
// counts; "not found" is null unless a comment says otherwise. What the library doesn't call is for
// clients.
#pragma once

#include <optional>

#include "records/QelScene.h"

int QelSceneCountMeshes(const QelScene& scene);
QelMesh* QelSceneGetMeshByIndex(const QelScene& scene, int index);
QelMesh* QelSceneFindMeshByName(const QelScene& scene, const char* name);
// The number of meshes if nothing matches.
int QelSceneFindMeshIndexByName(const QelScene& scene, const char* name);
int QelSceneFindMeshIndexById(const QelScene& scene, const char* id);

int QelSceneGetMaterialCount(const QelScene& scene);
QelMaterial* QelSceneGetMaterial(const QelScene* scene, int index);
QelMaterial* QelSceneFindMaterialByName(const QelScene* scene, const char* name);
QelMaterial* QelSceneFindMaterialById(const QelScene* scene, const char* id);
// -1 if there is none, but 0 without a scene or a name.
int QelSceneFindMaterialIndexByName(const QelScene* scene, const char* name);
bool QelSceneMaterialIsTransparent(const QelScene& scene, int materialIndex);

// Searches cameras, animation nodes, lights, materials and meshes, in this order.
void* QelSceneFindObjectByName(const QelScene& scene, const char* name);
void* QelSceneFindObjectById(const QelScene& scene, const char* id);

// The first mesh whose first face uses the texture file in the given map slot.
QelMesh* QelSceneFindMeshUsingTexture(const QelScene& scene, const char* textureFile, int slot);

// The first map whose file name ends with `name`.
struct QelTextureMapPlace {
    QelMaterial* material;
    int slot;
    const QelTextureMatProp& Map() const { return material->maps[slot]; }
};
std::optional<QelTextureMapPlace> QelSceneFindTextureMap(const QelScene& scene, const char* name);

bool QelSceneHasPointsOrSeveralMeshes(const QelScene& scene);
int QelSceneGetMaxFacePointCount(const QelScene& scene);
uint64_t QelSceneGetVertexBufferSize(const QelScene& scene);
