#include "editing/mesh/QelMeshPreparation.h"

#include <algorithm>
#include <span>

#include "editing/mesh/QelMeshNormals.h"
#include "editing/mesh/QelMeshStreams.h"
#include "editing/mesh/QelMeshVertexWelder.h"
#include "math/QelVector.h"
#include "records/engine/QelErrorCode.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshEdges.h"
#include "scene/mesh/QelMeshTriangulation.h"

namespace {

// Gives the corners the normals of their positions, and adds the face's normal to these.
void AddFaceNormal(QelMesh* mesh, QelMeshFace* face, bool isGoodNormal) {
    if (face->normals != face->points) QelRelease(&face->normals);
    face->normals = face->points;
    for (int i = 0; isGoodNormal && i < face->numPoints; ++i) {
        mesh->normal[face->points[i]] += face->faceNormal;
    }
}

void PrepareFaces(QelMesh* mesh, int32_t materialCount, bool makeNormals) {
    if (makeNormals) {
        QelRelease(&mesh->normal);
        mesh->normal = QelAllocateZeroed<QelVector3>(mesh->vertices);
        mesh->normals = mesh->vertices;
    }
    QelMeshClampIndices(mesh);
    mesh->numFaceMaterials = 0;
    for (int32_t i = 0; i < mesh->faces; ++i) {
        QelMeshFace& face = mesh->face[i];
        face.materialID = std::max(std::min(face.materialID, materialCount - 1), 0);
        if (i == 0 || face.materialID != mesh->face[i - 1].materialID) ++mesh->numFaceMaterials;
        const bool isGoodNormal = QelMeshComputeFaceNormal(mesh, i);
        if (makeNormals) AddFaceNormal(mesh, &face, isGoodNormal);
    }
    for (QelVector3& normal : std::span(mesh->normal, size_t(mesh->normals)))
        normal = FastNormalized(normal);
}

void ListFaceMaterials(QelMesh* mesh) {
    QelRelease(&mesh->faceMaterials);
    if (!mesh->numFaceMaterials) return;
    mesh->faceMaterials = QelAllocateArray<uint32_t>(mesh->numFaceMaterials);
    uint32_t* run = mesh->faceMaterials;
    for (int32_t i = 0; i < mesh->faces; ++i) {
        const int32_t material = mesh->face[i].materialID;
        if (i == 0 || material != mesh->face[i - 1].materialID) *run++ = uint32_t(material);
    }
}

void PrepareSteps(QelMesh* mesh, const QelMeshPreparation& wanted) {
    const bool isExtrusion = mesh->meshKind == kQelMeshExtrusion && mesh->extraMeshData;
    if (wanted.weld && !isExtrusion) QelMeshVertexWelder().Weld(mesh);

    const bool makeNormals = mesh->normals == 0;
    // If the mesh was prepared before, its normals may be the engine's own.
    const QelWinding winding = makeNormals            ? QelWinding::FollowsFaces
                               : mesh->streamsUnified ? QelMeshGetWinding(*mesh)
                                                      : QelWinding::FollowsNormals;
    PrepareFaces(mesh, wanted.materialCount, makeNormals);
    ListFaceMaterials(mesh);
    for (QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        if (wanted.triangulate) QelTriangulateFace(&face, mesh->vertex);
    }
    QelMeshSplitFacesIntoTriangles(mesh);
    if (wanted.merge) {
        QelMeshUnifyStreams(mesh, winding);
        QelMeshComputeTangents(mesh, true);
    }
    QelMeshFlagUVSeamEdges(mesh);
}

} // namespace

void QelPrepareMesh(QelMesh* mesh, const QelMeshPreparation& wanted) try {
    if (!mesh || QelMeshIsBorrowed(*mesh)) return;
    QelMeshDropMissingStreams(mesh);
    if (QelMeshGetPositions(*mesh).empty()) throw qel_exception(QEL_ERROR_BAD_DATA);
    PrepareSteps(mesh, wanted);
} catch (...) {
    if (!mesh->edgesSupplied) QelMeshReleaseEdges(mesh);
    throw;
}
