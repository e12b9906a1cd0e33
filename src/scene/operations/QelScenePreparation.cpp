/*
 * Takes a scene from the records of the host to one that can be drawn. Cameras are named and a
 * material is ensured first; then equal materials are united, meshes sorted and prepared, the
 * texture space completed, and at last materials and lights tidied up. The order matters because
 * meshes are built for the material indices that their faces have at that moment. A mesh with
 * edges counts as prepared, and that decides what a further call skips. Failures inside the scene
 * preparation end up in its error code, while copying a mesh throws.
 */
#include "scene/operations/QelScenePreparation.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <new>
#include <vector>

#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneQueries.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshCopy.h"
#include "scene/mesh/QelMeshPreparation.h"
#include "scene/operations/QelSceneMaterials.h"
#include "scene/uv/QelUVParameterization.h"

namespace {

// Numbers the records without a name.
template <size_t size>
void NameRecord(char (&name)[size], const char* format, int* counter) {
    // The counter moves on for unnamed records alone: of the cameras "A", "", "B" and "" the
    // second becomes number 0 and the fourth number 1. Taking the array by reference gives
    // snprintf its real size, so a long name is cut.
    if (!name[0]) snprintf(name, size, format, (*counter)++);
}

void NameCameras(QelScene* scene) {
    int counter = 0;
    for (QelCamera* camera = scene->cameraList; camera; camera = camera->next)
        NameRecord(camera->name, "Quillmere Camera %d", &counter);
}

// Keeps weights from pointing past the last vertex: with 100 vertices a position of 120 becomes
// 99. It goes by the vertex count that the mesh has after QelPrepareMesh.
void ClampBoneWeights(QelMesh* mesh) {
    for (int bone = 0; mesh->bones && bone < mesh->numBones; ++bone) {
        const QelMeshBone& record = mesh->bones[bone];
        for (int i = 0; record.weights && i < record.weightCount; ++i)
            record.weights[i].position = std::min(record.weights[i].position, mesh->vertices - 1);
    }
}

bool IsPrepared(const QelMesh& mesh) { return mesh.numEdges > 0; }

// Neither an instance nor an empty mesh ever gets edges.
bool NeedsPreparation(const QelMesh& mesh) {
    return !IsPrepared(mesh) && mesh.vertex && mesh.vertices > 0;
}

// Needs at least one mesh with edges. A scene that is empty or holds nothing but instances
// therefore never counts as prepared and goes through the preparation on every call.
bool IsPrepared(const QelScene& scene) {
    bool hasPreparedMesh = false;
    for (const QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next) {
        if (NeedsPreparation(*mesh)) return false;
        hasPreparedMesh |= IsPrepared(*mesh);
    }
    return hasPreparedMesh;
}

// Leaves out the meshes that are prepared, unless all are to be made `anew`.
void PrepareMeshes(QelErrorCode* error, QelScene* scene, bool triangulate, bool anew) {
    const int materials = QelSceneGetMaterialCount(*scene);
    // Both counters run on from mesh to mesh within one call.
    int32_t nameCounter = 0, triangleCounter = 0;
    uint32_t faces = 0;
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (anew || !IsPrepared(*mesh)) {
            // Has to come before the preparation, as triangles and edges follow the order of the
            // faces.
            QelMeshSortFacesByMaterial(mesh);
            QelPrepareMesh(error, mesh, &nameCounter, &triangleCounter, materials, triangulate,
                           true, true);
            if (QelMeshGetPositions(*mesh).empty()) *error = QEL_ERROR_NONE; // others can be drawn
            if (*error) return;
            ClampBoneWeights(mesh);
        }
        // Meshes that were skipped count too. An error leaves the function earlier, and the scene
        // then keeps its former total.
        faces += uint32_t(mesh->faces);
    }
    scene->totalFaceCount = faces;
}

void CompleteTextureSpace(QelErrorCode* error, QelScene* scene) {
    constexpr float kChartAngle = 0.7f;
    QelComputeOldUVParameterization(error, scene, kChartAngle, false, nullptr);
    if (!*error) QelSceneCompleteTextureSpace(error, scene);
}

void CleanMaterials(QelScene* scene) {
    constexpr float kNothing = 1e-6f;
    std::vector<QelMaterial*> materials;
    int counter = 0;
    for (QelMaterial* material : scene->matPropList) {
        // The list may have gaps. The array beside it borrows the materials and owns none.
        if (!material) continue;
        NameRecord(material->name, "QM Material %d", &counter);
        materials.push_back(material);
        if (std::fabs(material->shininess) < kNothing || material->shininess < -0.001f)
            material->shininess = 0;
        if (std::fabs(material->roughness) < kNothing) material->roughness = 0;
    }
    // Comes after the naming, since a host may itself have called a material "QM Material 0"; the
    // clash is resolved here.
    QelMakeMaterialNamesUnique(&materials, scene);
}

void LimitLights(QelScene* scene, uint32_t maxLights, uint32_t* switchedOff) {
    int counter = 0;
    uint32_t on = 0;
    for (QelLight* light = scene->lightList; light; light = light->next) {
        NameRecord(light->name, "Quillmere Light %d", &counter);
        // Lights without a highlight aren't counted. With a limit of 2 and highlights on the
        // first, second and fourth light, the fourth loses its own; it stays in the list and goes
        // on shining without it.
        if (!light->specularOn || ++on <= maxLights) continue;
        light->specularOn = 0;
        if (switchedOff) ++*switchedOff;
    }
}

} // namespace

void QelPrepareScene(QelErrorCode* error, QelScene* scene, uint32_t maxLights,
                     uint32_t* switchedOff, bool parameterize, bool triangulate, bool merge) try {
    *error = scene ? QEL_ERROR_NONE : QEL_ERROR_RENDER_ABORTED;
    if (switchedOff) *switchedOff = 0;
    // The count of lights is already 0 here, so callers can read it after an early return as well.
    if (!scene || IsPrepared(*scene)) return;

    NameCameras(scene);
    if (!QelSceneEnsureMaterial(scene)) QelThrowMemoryError();
    const int materials = QelSceneGetMaterialCount(*scene);
    if (merge) QelSceneMergeDuplicateMaterials(scene);
    // Merging changes the indices in the faces, so meshes prepared earlier are no longer in
    // material order and have to be built again. If nine of 12 materials are alike, 4 remain and
    // the counts differ.
    const bool areRenumbered = QelSceneGetMaterialCount(*scene) != materials;
    PrepareMeshes(error, scene, triangulate, areRenumbered);
    if (!*error && parameterize) CompleteTextureSpace(error, scene);
    // Meshes finished up to this point stay prepared; materials and lights are left as they were.
    if (*error) return;
    CleanMaterials(scene);
    LimitLights(scene, maxLights, switchedOff);
} catch (const qel_exception& exception) {
    *error = exception.code;
} catch (const std::bad_alloc&) {
    QelSetMemoryError(error);
}

QelMesh* QelSceneCopyMesh(const QelMesh& mesh, const QelScene& scene, bool warn, bool prepare) {
    QelMesh* copy = QelCopyMesh(mesh, warn);
    if (!copy || !prepare) return copy;
    QelErrorCode error = QEL_ERROR_NONE;
    int32_t nameCounter = 0, triangleCounter = 0;
    QelPrepareMesh(&error, copy, &nameCounter, &triangleCounter, QelSceneGetMaterialCount(scene),
                   true, true, false);
    if (!error) return copy;
    // The caller never sees the failed copy, so it has to be released before the throw.
    QelReleaseRecord(copy);
    throw int(QEL_ERROR_BAD_DATA); // callers catch integers, which an enumeration isn't
}
