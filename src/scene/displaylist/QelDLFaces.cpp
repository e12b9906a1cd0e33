#include "scene/displaylist/QelDLFaces.h"

#include <limits>

#include "base/QelAssert.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"

std::optional<QelDLFacePlace> QelDLFindFace(QelDLNode* start, int32_t faceId) {
    if (faceId < 0) return std::nullopt;
    for (QelDLNode* node : QelDLWalk(start)) {
        QelMesh* mesh = QelDLMeshOf(*node);
        if (!mesh || mesh->faces < 1) continue;
        if (faceId < mesh->faces && !mesh->face) return std::nullopt;
        if (faceId < mesh->faces) return QelDLFacePlace{node, mesh, faceId};
        faceId -= mesh->faces;
    }
    return std::nullopt;
}

int32_t QelDLCountFaces(const QelDisplayList& displayList) {
    int64_t total = 0;
    for (const QelDLNode* node : QelDLWalk(displayList.rootNode)) {
        if (const QelMesh* mesh = QelDLModelOf(*node)) total += mesh->faces;
    }
    constexpr int32_t kMost = std::numeric_limits<int32_t>::max();
    QEL_ASSERT(total <= kMost, "WARNING: Total face count exceeds the limits of int32 type!",
               total);
    return total <= kMost ? static_cast<int32_t>(total) : kMost;
}

bool QelDLValidateTriangles(const QelDisplayList& displayList) {
    bool isValid = true;
    for (const QelDLNode* node : QelDLWalk(displayList.rootNode)) {
        const QelMesh* mesh = QelDLMeshOf(*node);
        if (!mesh) continue;
        QEL_ASSERT(mesh->triangle, "The mesh has no triangle list");
        QEL_ASSERT(mesh->triangles > 0, "The mesh's triangle list is empty");
        isValid &= mesh->triangle && mesh->triangles > 0;
    }
    return isValid;
}
