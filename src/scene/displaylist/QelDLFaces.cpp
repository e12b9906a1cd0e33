#include "scene/displaylist/QelDLFaces.h"

#include <limits>

#include "base/QelAssert.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"

QelMesh* QelGetMeshPointerFromFaceIDDL(const QelDisplayList* displayList, int32_t faceId,
                                       int32_t* localFace, QelMatrix* matrix, QelDLNode** node) {
    int32_t offset = 0;
    QelMesh* mesh = QelDLFindMeshByFaceID(displayList ? displayList->rootNode : nullptr, &offset,
                                          faceId, matrix, node);
    if (mesh && localFace) *localFace = faceId - offset;
    return mesh;
}

// The sum can't overflow: a mesh that would take it past the largest id holds every id that is
// left.
QelMesh* QelDLFindMeshByFaceID(QelDLNode* start, int32_t* offset, int32_t faceId, QelMatrix* matrix,
                               QelDLNode** node) {
    if (node) *node = nullptr;
    for (QelDLNode* candidate : QelDLWalk(start)) {
        QelMesh* mesh = QelDLMeshOf(*candidate);
        if (!mesh || mesh->faces < 1) continue;
        if (faceId < int64_t{*offset} + mesh->faces) {
            if (matrix) *matrix = candidate->matrix;
            if (node) *node = candidate;
            return mesh;
        }
        *offset += mesh->faces;
    }
    return nullptr;
}

QelMeshFace* QelDLGetFaceFromFaceID(QelDLNode* start, int32_t faceId, int32_t* offset,
                                    int32_t* meshCounter, QelMesh** mesh) try {
    for (const QelDLNode* node : QelDLWalk(start)) {
        QelMesh* candidate = QelDLMeshOf(*node);
        if (!candidate) continue;
        if (candidate->faces > 0) {
            if (faceId < *offset) return nullptr;
            if (faceId < int64_t{*offset} + candidate->faces) {
                *mesh = candidate;
                return &candidate->face[faceId - *offset];
            }
            *offset += candidate->faces;
        }
        ++*meshCounter;
    }
    return nullptr;
} catch (...) {
    QEL_ASSERT(false, "Display List Walk threw: badness!.. ");
    return nullptr;
}

int32_t QelDLCountFaces(const QelDisplayList& displayList) {
    int64_t total = 0;
    for (const QelDLNode* node : QelDLWalk(displayList.rootNode)) {
        if (const QelMesh* mesh = QelDLModelOf(*node)) total += mesh->faces;
    }
    constexpr int32_t kMost = std::numeric_limits<int32_t>::max();
    QEL_ASSERT(total <= kMost, "WARNING: Total face count exceeds the limits of int32 type!");
    return total <= kMost ? static_cast<int32_t>(total) : kMost;
}

bool QelDLValidateTriangles(const QelDisplayList& displayList) {
    bool isValid = true;
    for (const QelDLNode* node : QelDLWalk(displayList.rootNode)) {
        const QelMesh* mesh = QelDLMeshOf(*node);
        if (!mesh) continue;
        QEL_ASSERT(mesh->triangle, "mesh->triangle array is NULL! Should not happen");
        QEL_ASSERT(mesh->triangles > 0, "mesh->triangles count is 0! Should not happen");
        isValid &= mesh->triangle && mesh->triangles > 0;
    }
    return isValid;
}
