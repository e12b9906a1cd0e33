// The materials of a display list, which faces refer to by index. The ground plane's material also
// has the maps of the scene's surroundings.
#pragma once

#include <optional>

#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "records/QelTextureKey.h"

int32_t QelDLGetMaterialCount(const QelDisplayList& displayList);
// Null if the index is out of range.
QelMaterial* QelDLGetMaterial(const QelDisplayList* displayList, int32_t index);

// The index of the first material with the same id. If there is none, the first function returns -1
// and the second 0, since faces without a known material show the first one. The second is for
// clients.
int32_t QelDLFindMaterialByID(const QelDisplayList* displayList, const QelMaterial* material);
int32_t QelDLFindMaterialIndexByIDString(const QelDisplayList* displayList, const char* id);

// -1 or null if no material is marked as the ground plane's.
int32_t QelDLGetGroundPlaneMaterialIndex(const QelDisplayList* displayList);
QelMaterial* QelDLGetGroundPlaneMaterial(const QelDisplayList* displayList);

// None if there is no such map.
std::optional<QelTextureKey> QelDLGetGroundPlaneEnvironmentKey(const QelDisplayList* displayList);
std::optional<QelTextureKey> QelDLGetGroundPlaneIBLTextureKey(const QelDisplayList* displayList);

// Counts the maps of all materials that the mesh uses. Its faces must be sorted by material. For
// clients.
uint32_t QelDLCountMeshTextureMaps(const QelDisplayList& displayList, const QelMesh& mesh);
