// Looks things up in a scene. Nothing here changes it. A name or id that occurs twice gives the
// first match; every "not found" is null unless said otherwise.
#pragma once

#include <optional>

#include "records/QelScene.h"

int QelSceneCountMeshes(const QelScene& scene);
QelMesh* QelSceneGetMeshByIndex(const QelScene& scene, int index);
QelMesh* QelSceneFindMeshByName(const QelScene& scene, const char* name);
// The number of meshes when nothing matches.
int QelSceneFindMeshIndexByName(const QelScene& scene, const char* name);
int QelSceneFindMeshIndexById(const QelScene& scene, const char* id);

int QelSceneGetMaterialCount(const QelScene& scene);
QelMaterial* QelSceneGetMaterial(const QelScene* scene, int index);
QelMaterial* QelSceneFindMaterialByName(const QelScene* scene, const char* name);
QelMaterial* QelSceneFindMaterialById(const QelScene* scene, const char* id);
// -1 when there is none, but 0 without a scene or a name.
int QelSceneFindMaterialIndexByName(const QelScene* scene, const char* name);
bool QelSceneMaterialIsTransparent(const QelScene& scene, int materialIndex);

// Any camera, animation node, light, material or mesh, searched in this order.
void* QelSceneFindObjectByName(const QelScene& scene, const char* name);
void* QelSceneFindObjectById(const QelScene& scene, const char* id);

// The first mesh whose first face has the texture file in the given map slot.
QelMesh* QelSceneFindMeshUsingTexture(const QelScene& scene, const char* textureFile, int slot);

// The first map whose file name ends with `name`.
struct QelTextureMapPlace {
    QelMaterial* material;
    int slot;
    const QelTextureMatProp& Map() const { return material->maps[slot]; }
};
std::optional<QelTextureMapPlace> QelSceneFindTextureMap(const QelScene& scene, const char* name);

bool QelSceneIsVolume(const QelScene& scene);
bool QelSceneHasPointsOrSeveralMeshes(const QelScene& scene);
int QelSceneGetMaxFacePointCount(const QelScene& scene);
uint64_t QelSceneGetVertexBufferSize(const QelScene& scene);
