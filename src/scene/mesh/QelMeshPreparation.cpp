#include "scene/mesh/QelMeshPreparation.h"

#include <algorithm>
#include <cstdio>
#include <span>

#include "math/QelVector.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshEdges.h"
#include "scene/mesh/QelMeshNormals.h"
#include "scene/mesh/QelMeshTriangulation.h"
#include "scene/mesh/QelMeshVertexWelder.h"

namespace {

// The host's count of an array that it doesn't hand over means nothing.
int32_t Clamp(int32_t value, int32_t count) { return std::max(std::min(value, count - 1), 0); }

// An array that the face shares with its points becomes its own before it changes alone.
void ClampIndices(QelMeshFace* face, uint32_t** indices, int32_t count) {
    if (!*indices || count < 1) return;
    const std::span corners(*indices, size_t(face->numPoints));
    const auto isInRange = [&](uint32_t index) { return index < uint32_t(count); };
    if (std::all_of(corners.begin(), corners.end(), isInRange)) return;
    if (*indices == face->points && indices != &face->points) {
        auto* own = QelAllocateArray<uint32_t>(face->numPoints);
        std::copy(corners.begin(), corners.end(), own);
        *indices = own;
    }
    for (int i = 0; i < face->numPoints; ++i)
        (*indices)[i] = uint32_t(Clamp(int32_t((*indices)[i]), count));
}

void ClampCorners(QelMesh* mesh, QelMeshFace* face) {
    if (face->numPoints < 1 || !face->points) return;
    // The shared ones first, while `points` still has what they were given.
    ClampIndices(face, &face->normals, mesh->normals);
    ClampIndices(face, &face->textures, mesh->textures);
    ClampIndices(face, &face->attributes, mesh->attributes);
    ClampIndices(face, &face->points, mesh->vertices);
}

// The face's corners take the normals of their positions, to which the face adds its own.
void AddFaceNormal(QelMesh* mesh, QelMeshFace* face, bool isGoodNormal) {
    if (face->normals != face->points) QelRelease(&face->normals);
    face->normals = face->points;
    for (int i = 0; isGoodNormal && i < face->numPoints; ++i) {
        QelVector3& normal = mesh->normal[face->points[i]];
        QelVectorWeightedSum(normal, face->faceNormal, &normal, 1, 1);
    }
}

void PrepareFaces(QelMesh* mesh, int32_t materialCount, bool makeNormals) {
    if (makeNormals) {
        QelRelease(&mesh->normal);
        mesh->normal = QelAllocateZeroed<QelVector3>(mesh->vertices);
        mesh->normals = mesh->vertices;
    }
    mesh->numFaceMaterials = 0;
    for (int32_t i = 0; i < mesh->faces; ++i) {
        QelMeshFace& face = mesh->face[i];
        ClampCorners(mesh, &face);
        face.materialID = Clamp(face.materialID, materialCount);
        if (i == 0 || face.materialID != mesh->face[i - 1].materialID) ++mesh->numFaceMaterials;
        const bool isGoodNormal = QelMeshComputeFaceNormal(mesh, i);
        if (makeNormals) AddFaceNormal(mesh, &face, isGoodNormal);
    }
    for (int32_t i = 0; i < mesh->normals; ++i)
        QelVectorNormalize(&mesh->normal[i]);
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

void TriangulatePolygons(QelErrorCode* error, QelMesh* mesh, int32_t* triangleCounter) {
    for (QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        bool retry = false;
        QelTriangulateFace(error, &face, mesh->vertex, &retry);
        if (*error) return;
        *triangleCounter += QelMeshFaceTriangleCount(face);
    }
}

// Each step runs only while the ones before it succeed.
void PrepareSteps(QelErrorCode* error, QelMesh* mesh, int32_t* triangleCounter,
                  int32_t materialCount, bool triangulate, bool merge) try {
    const bool makeNormals = mesh->normals == 0;
    // In a mesh that was prepared before, the normals may be our own.
    const QelWinding winding = makeNormals            ? QelWinding::FollowsFaces
                               : mesh->streamsUnified ? QelMeshGetWinding(*mesh)
                                                      : QelWinding::FollowsNormals;
    PrepareFaces(mesh, materialCount, makeNormals);
    ListFaceMaterials(mesh);
    if (triangulate) TriangulatePolygons(error, mesh, triangleCounter);
    if (*error) return;
    QelMeshSplitFacesIntoTriangles(error, mesh);
    if (*error) return;
    *triangleCounter = mesh->faces;
    if (!merge) return;
    QelMeshUnifyStreams(error, mesh, winding);
    if (*error) return;
    QelMeshComputeTangents(error, mesh, true);
} catch (const qel_exception& exception) {
    *error = exception.code;
}

} // namespace

void QelPrepareMesh(QelErrorCode* error, QelMesh* mesh, int32_t* nameCounter,
                    int32_t* triangleCounter, int32_t materialCount, bool triangulate, bool merge,
                    bool weld) {
    *error = QEL_ERROR_NONE;
    if (!mesh) return;
    if (!mesh->name[0])
        snprintf(mesh->name, sizeof mesh->name, "Quillmere Mesh %d", (*nameCounter)++);
    if (QelMeshIsBorrowed(*mesh)) return; // its source is prepared
    QelMeshDropMissingStreams(mesh);

    if (!mesh->vertex || mesh->vertices < 1) {
        *error = QEL_ERROR_BAD_DATA;
    } else {
        const bool isExtrusion = mesh->meshKind == kQelMeshExtrusion && mesh->extraMeshData;
        if (weld && !isExtrusion && !QelMeshVertexWelder().Weld(mesh)) QelSetMemoryError(error);
        if (!*error) PrepareSteps(error, mesh, triangleCounter, materialCount, triangulate, merge);
    }

    QelErrorCode edgeError;
    QelMeshFlagUVSeamEdges(&edgeError, mesh);
    if (!*error) *error = edgeError;
    if (*error && !mesh->edgesSupplied) QelMeshReleaseEdges(mesh);
}
