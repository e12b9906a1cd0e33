#include "scene/lists/QelSceneFaces.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "base/QelAssert.h"

namespace {

// A face of the scene: its mesh, which is null past the last face, and where both stand.
struct FacePlace {
    QelMesh* mesh;
    int meshIndex;
    int face;
};

FacePlace FindFace(const QelScene& scene, uint32_t faceId) {
    int index = 0;
    for (QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next, ++index) {
        const uint32_t faces = uint32_t(std::max(mesh->faces, 0));
        if (faceId < faces) return {mesh, index, int(faceId)};
        faceId -= faces;
    }
    return {nullptr, index - 1, 0};
}

} // namespace

int QelSceneFaceIdToLocalFace(const QelScene& scene, uint32_t faceId, int* meshIndex) {
    const FacePlace place = FindFace(scene, faceId);
    *meshIndex = place.meshIndex;
    return place.face;
}

QelMeshFace* QelSceneGetFaceByFaceId(const QelScene& scene, uint32_t faceId, int* meshIndex) {
    const FacePlace place = FindFace(scene, faceId);
    *meshIndex = place.meshIndex;
    return place.mesh && place.mesh->face ? &place.mesh->face[place.face] : nullptr;
}

QelMesh* QelGetMeshPointerFromFaceID(const QelScene& scene, uint32_t faceId) {
    QEL_ASSERT(false,
               "This function should not be called anymore, use "
               "QelGetMeshPointerFromFaceIDDL() -Vosk");
    QelMesh* mesh = FindFace(scene, faceId).mesh;
    return mesh ? mesh : scene.meshList;
}

bool QelFaceMaterialLess(const QelMeshFace& a, const QelMeshFace& b) {
    return a.materialID < b.materialID;
}

int QelCompareFaceMaterial(const QelMeshFace& a, const QelMeshFace& b) {
    using Limits = std::numeric_limits<int>;
    return int(
        std::clamp<int64_t>(int64_t(a.materialID) - b.materialID, Limits::min(), Limits::max()));
}

bool QelNameLess(const char* a, const char* b) { return strncmp(a, b, 255) < 0; }
