// The materials of a display list, which the faces of its meshes index. The material of the ground
// plane also carries the maps of the scene's surroundings.
#pragma once

#include <optional>

#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "records/QelTextureKey.h"

int32_t QelDLGetMaterialCount(const QelDisplayList& displayList);
// Null for an index outside the list.
QelMaterial* QelDLGetMaterial(const QelDisplayList* displayList, int32_t index);

// The index of the first material with the same id. The first form answers -1 when there is none,
// the second 0: faces without a known material show the first one.
int32_t QelDLFindMaterialByID(const QelDisplayList* displayList, const QelMaterial* material);
int32_t QelDLFindMaterialIndexByIDString(const QelDisplayList* displayList, const char* id);

// -1 or null when no material is marked as the ground plane's.
int32_t QelDLGetGroundPlaneMaterialIndex(const QelDisplayList* displayList);
QelMaterial* QelDLGetGroundPlaneMaterial(const QelDisplayList* displayList);

// None when there is no such map.
std::optional<QelTextureKey> QelDLGetGroundPlaneEnvironmentKey(const QelDisplayList* displayList);
std::optional<QelTextureKey> QelDLGetGroundPlaneIBLTextureKey(const QelDisplayList* displayList);

// The maps of all materials that the mesh uses. Its faces must be sorted by material.
uint32_t QelDLCountMeshTextureMaps(const QelDisplayList& displayList, const QelMesh& mesh);
