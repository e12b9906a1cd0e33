#include "editing/operations/QelScenePreparation.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <new>
#include <vector>

#include "editing/mesh/QelMeshCopy.h"
#include "editing/mesh/QelMeshPreparation.h"
#include "editing/operations/QelSceneMaterials.h"
#include "editing/uv/QelUVParameterization.h"
#include "records/engine/QelErrorCode.h"
#include "scene/contents/QelSceneQueries.h"
#include "scene/lists/QelRecordList.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

// Numbers the records without a name.
template <size_t size>
void NameRecord(char (&name)[size], const char* format, int* counter) {
    if (!name[0]) snprintf(name, size, format, (*counter)++);
}

void NameCameras(QelScene* scene) {
    int counter = 0;
    for (QelCamera* camera = scene->cameraList; camera; camera = camera->next)
        NameRecord(camera->name, "Quillmere Camera %d", &counter);
}

void NameMesh(QelMesh* mesh, int* counter) { NameRecord(mesh->name, "Quillmere Mesh %d", counter); }

void ClampBoneWeights(QelMesh* mesh) {
    for (int bone = 0; mesh->bones && bone < mesh->numBones; ++bone) {
        const QelMeshBone& record = mesh->bones[bone];
        for (int i = 0; record.weights && i < record.weightCount; ++i)
            record.weights[i].position = std::min(record.weights[i].position, mesh->vertices - 1);
    }
}

bool IsPrepared(const QelMesh& mesh) { return mesh.edge && mesh.numEdges > 0; }

// Instances and empty meshes never get edges.
bool NeedsPreparation(const QelMesh& mesh) {
    return !IsPrepared(mesh) && mesh.vertex && mesh.vertices > 0;
}

bool IsPrepared(const QelScene& scene) {
    bool hasPreparedMesh = false;
    for (const QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next) {
        if (NeedsPreparation(*mesh)) return false;
        hasPreparedMesh |= IsPrepared(*mesh);
    }
    return hasPreparedMesh;
}

// Skips meshes that are already prepared, unless `anew` is set.
void PrepareMeshes(QelScene* scene, bool triangulate, bool anew) {
    const QelMeshPreparation wanted = {.materialCount = QelSceneGetMaterialCount(*scene),
                                       .triangulate = triangulate};
    int nameCounter = 0;
    uint32_t faces = 0;
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        NameMesh(mesh, &nameCounter);
        QelMeshDropMissingStreams(mesh);
        const bool hasPositions = mesh->vertex && mesh->vertices > 0;
        if (hasPositions && (anew || !IsPrepared(*mesh))) {
            QelMeshSortFacesByMaterial(mesh);
            QelPrepareMesh(mesh, wanted);
            ClampBoneWeights(mesh);
        }
        faces += uint32_t(mesh->faces);
    }
    scene->totalFaceCount = faces;
}

void CompleteTextureSpace(QelScene* scene) {
    constexpr float kChartAngle = 0.7f;
    QelComputeOldUVParameterization(scene, kChartAngle, false, nullptr);
    QelSceneCompleteTextureSpace(scene);
}

void CleanMaterials(QelScene* scene) {
    constexpr float kNothing = 1e-6f;
    std::vector<QelMaterial*> materials;
    int counter = 0;
    for (QelMaterial* material : scene->matPropList) {
        if (!material) continue;
        NameRecord(material->name, "QM Material %d", &counter);
        materials.push_back(material);
        if (std::fabs(material->shininess) < kNothing || material->shininess < -0.001f)
            material->shininess = 0;
        if (std::fabs(material->roughness) < kNothing) material->roughness = 0;
    }
    QelMakeMaterialNamesUnique(&materials, scene);
}

// Returns the number of lights that lost their highlight.
uint32_t LimitLights(QelScene* scene, uint32_t maxLights) {
    int counter = 0;
    uint32_t on = 0, switchedOff = 0;
    for (QelLight* light = scene->lightList; light; light = light->next) {
        NameRecord(light->name, "Quillmere Light %d", &counter);
        if (!light->specularOn || ++on <= maxLights) continue;
        light->specularOn = 0;
        ++switchedOff;
    }
    return switchedOff;
}

} // namespace

uint32_t QelPrepareScene(QelScene* scene, const QelScenePreparation& wanted) try {
    if (!scene) throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    if (IsPrepared(*scene)) return 0;

    NameCameras(scene);
    if (!QelSceneEnsureMaterial(scene)) QelThrowMemoryError();
    const int materials = QelSceneGetMaterialCount(*scene);
    if (wanted.merge) QelSceneMergeDuplicateMaterials(scene);
    const bool areRenumbered = QelSceneGetMaterialCount(*scene) != materials;
    PrepareMeshes(scene, wanted.triangulate, areRenumbered);
    if (wanted.parameterize) CompleteTextureSpace(scene);
    CleanMaterials(scene);
    return LimitLights(scene, wanted.maxLights);
} catch (const std::bad_alloc&) {
    QelThrowMemoryError();
}

QelMesh* QelSceneCopyMesh(const QelMesh& mesh, const QelScene& scene, bool warn, bool prepare) {
    QelMesh* copy = QelCopyMesh(mesh, warn);
    if (!copy || !prepare) return copy;
    int nameCounter = 0;
    NameMesh(copy, &nameCounter);
    try {
        QelPrepareMesh(copy, {.materialCount = QelSceneGetMaterialCount(scene), .weld = false});
        return copy;
    } catch (const qel_exception&) {
        QelReleaseRecord(copy);
        throw qel_exception(QEL_ERROR_BAD_DATA);
    }
}
