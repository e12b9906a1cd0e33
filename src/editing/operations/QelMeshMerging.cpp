#include "editing/operations/QelMeshMerging.h"

#include <algorithm>
#include <limits>
#include <new>
#include <vector>

#include "editing/animation/QelAnimationNodes.h"
#include "editing/mesh/QelMeshCopy.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/contents/QelSceneNodes.h"
#include "scene/contents/QelSceneQueries.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshTriangulation.h"

namespace {

// The concatenated arrays of several meshes. Releases what nobody has taken at the end.
struct MergedArrays {
    QelMemoryPtr<QelVector3> vertex, normal;
    QelMemoryPtr<QelVector2> texture;
    QelMemoryPtr<QelMeshFace> face;
    int32_t vertices = 0, normals = 0, textures = 0, faces = 0;
};

// Gives an instance its own arrays. False without memory.
bool DetachInstance(QelMesh* mesh) {
    if (!QelMeshIsBorrowed(*mesh)) return true;
    QelMesh* copy = QelCopyMesh(*mesh->instanceSource, false);
    if (!copy) return false;
    std::swap(mesh->vertex, copy->vertex);
    std::swap(mesh->normal, copy->normal);
    std::swap(mesh->texture, copy->texture);
    std::swap(mesh->face, copy->face);
    mesh->vertices = copy->vertices;
    mesh->normals = copy->normals;
    mesh->textures = copy->textures;
    std::swap(mesh->faces, copy->faces);
    mesh->isInstance = 0;
    mesh->instanceSource = nullptr;
    QelReleaseRecord(copy);
    return true;
}

// Faces are useless without their positions.
bool LacksPositions(const QelMesh& mesh) { return mesh.vertices > 0 && !mesh.vertex; }

bool HasShownFaces(const QelScene& scene) {
    for (const QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next) {
        if (mesh->meshKind == kQelMeshGroundPlane) continue;
        const QelMesh& shape = QelMeshIsBorrowed(*mesh) ? *mesh->instanceSource : *mesh;
        const auto isShown = [](const QelMeshFace& face) { return face.flags != 0; };
        if (std::ranges::any_of(QelMeshGetFaces(shape), isShown)) return true;
    }
    return false;
}

// Makes room for all elements. False without memory.
template <class T>
bool Reserve(const std::vector<QelMesh*>& meshes, int32_t QelMesh::*count, QelMemoryPtr<T>* out) {
    int64_t total = 0;
    for (const QelMesh* mesh : meshes)
        total += mesh->*count;
    if (total > std::numeric_limits<int32_t>::max()) return false;
    if (total) out->reset(QelTryAllocateArray<T>(total));
    return !total || *out;
}

// If an index array is also the face's `points`, it can't follow a stream that moves differently in
// the merged mesh. False without memory.
bool SeparateIndices(QelMeshFace* face, uint32_t* QelMeshFace::*indices) {
    if (!face->points || face->*indices != face->points) return true;
    auto* own = QelTryAllocateArray<uint32_t>(face->numPoints);
    if (!own) return false;
    face->*indices = std::copy_n(face->points, face->numPoints, own) - face->numPoints;
    return true;
}

bool SeparateIndices(const std::vector<QelMesh*>& meshes) {
    int64_t vertices = 0, normals = 0, textures = 0;
    for (QelMesh* mesh : meshes) {
        for (int i = 0; i < mesh->faces; ++i) {
            QelMeshFace* face = &mesh->face[i];
            if (normals != vertices && !SeparateIndices(face, &QelMeshFace::normals)) return false;
            if (textures != vertices && !SeparateIndices(face, &QelMeshFace::textures))
                return false;
        }
        vertices += mesh->vertices;
        normals += mesh->normals;
        textures += mesh->textures;
    }
    return true;
}

// For faces whose mesh has no such stream.
void DropIndices(QelMesh* mesh, uint32_t* QelMeshFace::*indices) {
    for (int i = 0; i < mesh->faces; ++i) {
        QelMeshFace* face = &mesh->face[i];
        if (face->*indices != face->points) QelRelease(&(face->*indices));
        face->*indices = nullptr;
    }
}

// Drops normals that only some of the meshes have, so that the preparation creates them for all.
void MatchStreams(const std::vector<QelMesh*>& meshes, bool keepNormals) {
    for (QelMesh* mesh : meshes) {
        if (mesh->textures < 1) DropIndices(mesh, &QelMeshFace::textures);
        if (keepNormals) continue;
        DropIndices(mesh, &QelMeshFace::normals);
        mesh->normals = 0;
    }
}

void ShiftIndices(QelMeshFace* face, uint32_t* indices, int32_t offset) {
    for (int corner = 0; indices && corner < face->numPoints; ++corner)
        indices[corner] += uint32_t(offset);
}

void AppendFaces(QelMesh* mesh, MergedArrays* merged) {
    for (int i = 0; i < mesh->faces; ++i) {
        QelMeshFace* face = &mesh->face[i];
        QelRelease(&face->triangleCorners);
        face->numTriangles = 0;
        if (face->normals != face->points) ShiftIndices(face, face->normals, merged->normals);
        if (face->textures != face->points) ShiftIndices(face, face->textures, merged->textures);
        ShiftIndices(face, face->points, merged->vertices);
    }
    std::copy_n(mesh->face, mesh->faces, merged->face.get() + merged->faces);
    merged->faces += mesh->faces;
    mesh->faces = 0; // the index arrays have moved
}

void AppendMesh(QelMesh* mesh, const QelSSEMatrix& place, MergedArrays* merged) {
    const QelSSEMatrix turn = NormalMatrixOf(place);
    if (IsMirroring(place)) QelMeshReverseFaces(mesh);
    AppendFaces(mesh, merged);
    for (int i = 0; i < mesh->vertices; ++i)
        merged->vertex.get()[merged->vertices++] = TransformPoint(place, mesh->vertex[i]);
    for (int i = 0; i < mesh->normals; ++i)
        merged->normal.get()[merged->normals++] =
            Normalized(TransformDirection(turn, mesh->normal[i]));
    std::copy_n(mesh->texture, mesh->textures, merged->texture.get() + merged->textures);
    merged->textures += mesh->textures;
}

// Releases everything the mesh had and gives it the merged arrays, as if it were new.
void TakeArrays(QelMesh* mesh, MergedArrays* merged) {
    mesh->extraMeshData = nullptr; // the host's
    QelKillMesh(mesh);
    mesh->vertex = merged->vertex.release();
    mesh->normal = merged->normal.release();
    mesh->texture = merged->texture.release();
    mesh->face = merged->face.release();
    mesh->vertices = merged->vertices;
    mesh->normals = merged->normals;
    mesh->textures = merged->textures;
    mesh->faces = merged->faces;
    mesh->tangents = mesh->binormals = mesh->triangles = mesh->attributes = 0;
    mesh->auxCount = mesh->numFaceMaterials = 0;
    mesh->meshKind = kQelMeshOrdinary;
    mesh->simplifiedVersion = nullptr;
    mesh->instanceSource = nullptr;
    mesh->isInstance = mesh->edgesSupplied = mesh->hidden = 0;
    mesh->isVolume = mesh->hasObjectMatrix = mesh->streamsUnified = 0;
}

void HideTransparentFaces(const QelScene& scene, QelMesh* mesh, float threshold) {
    for (int i = 0; i < mesh->faces; ++i) {
        const QelMaterial* material = QelSceneGetMaterial(&scene, mesh->face[i].materialID);
        if (material && material->transparency > threshold) mesh->face[i].flags = 0;
    }
}

void ShiftMaterials(QelMesh* mesh, int32_t offset) {
    for (int i = 0; i < mesh->faces; ++i)
        mesh->face[i].materialID += offset;
    for (int i = 0; mesh->faceMaterials && i < mesh->numFaceMaterials; ++i)
        mesh->faceMaterials[i] += uint32_t(offset);
}

} // namespace

QelMesh* QelSceneMergeMeshes(QelScene* scene, float transparencyThreshold) try {
    const bool hidesFaces = transparencyThreshold >= 0;
    if (hidesFaces && !HasShownFaces(*scene)) return nullptr;
    const QelSceneNodes nodes(scene->animationList);
    std::vector<QelMesh*> meshes;
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (mesh->meshKind == kQelMeshGroundPlane || mesh->hidden == 1) continue;
        if (!DetachInstance(mesh)) return nullptr;
        if (LacksPositions(*mesh)) continue;
        QelMeshDropMissingStreams(mesh);
        meshes.push_back(mesh);
    }
    if (meshes.empty()) return nullptr;

    const bool keepNormals = std::all_of(meshes.begin(), meshes.end(),
                                         [](const QelMesh* mesh) { return mesh->normals > 0; });
    MergedArrays merged;
    if (!Reserve(meshes, &QelMesh::vertices, &merged.vertex) ||
        !Reserve(meshes, &QelMesh::textures, &merged.texture) ||
        !Reserve(meshes, &QelMesh::faces, &merged.face) ||
        (keepNormals && !Reserve(meshes, &QelMesh::normals, &merged.normal)) ||
        !SeparateIndices(meshes))
        return nullptr;
    MatchStreams(meshes, keepNormals);
    for (QelMesh* mesh : meshes)
        AppendMesh(mesh, nodes.PlaceOf(*mesh), &merged);

    QelMesh* target = meshes[0];
    QelUnlinkRecord(&scene->meshList, target);
    QelReleaseRecords(&scene->meshList);
    QelReleaseRecords(&scene->animationList);
    TakeArrays(target, &merged);
    QelAppendRecord(&scene->meshList, target);
    if (hidesFaces) HideTransparentFaces(*scene, target, transparencyThreshold);
    return target;
} catch (const std::bad_alloc&) {
    return nullptr; // only the lists of nodes and meshes can get here, before anything is merged
}

QelMesh* QelSceneReplaceMesh(QelScene* scene, QelMesh* newMesh, bool remapMaterials) {
    QelMesh* mesh = QelSceneFindMeshByName(*scene, newMesh->name);
    if (!mesh || mesh == newMesh) return mesh;
    if (remapMaterials && QelMeshHasFace(*mesh, 0) && QelMeshHasFace(*newMesh, 0))
        ShiftMaterials(newMesh, mesh->face[0].materialID - newMesh->face[0].materialID);
    if (mesh->extraMeshData == newMesh->extraMeshData) mesh->extraMeshData = nullptr;
    QelKillMesh(mesh);

    const QelMesh old = *mesh;
    *mesh = *newMesh;
    mesh->next = old.next;
    QelMeshCopyIdentity(old, mesh);
    QelMemoryFree(newMesh);
    return mesh;
}
