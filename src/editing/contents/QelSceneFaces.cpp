#include "editing/contents/QelSceneFaces.h"

#include <cstring>

#include "scene/mesh/QelMeshArrays.h"

std::optional<QelSceneFacePlace> QelSceneFindFace(const QelScene& scene, uint32_t faceId) {
    int index = 0;
    for (QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next, ++index) {
        const uint32_t faces = uint32_t(QelMeshGetFaces(*mesh).size());
        if (faceId < faces) return QelSceneFacePlace{mesh, index, int(faceId)};
        faceId -= faces;
    }
    return std::nullopt;
}

bool QelFaceMaterialLess(const QelMeshFace& a, const QelMeshFace& b) {
    return a.materialID < b.materialID;
}

bool QelNameLess(const char* a, const char* b) { return strncmp(a, b, 255) < 0; }
