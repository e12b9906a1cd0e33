#include "editing/operations/QelSceneTransforms.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <optional>
#include <span>

#include "base/QelAssert.h"
#include "editing/animation/QelAnimationFrames.h"
#include "editing/animation/QelAnimationNodes.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/contents/QelSceneNodes.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshEdges.h"
#include "scene/mesh/QelMeshTriangulation.h"

namespace {

constexpr int kPlacingTracks = 3; // position, rotation and scale come first

int CountKeys(const QelAnimation& node) {
    int count = 0;
    for (int i = 0; i < kPlacingTracks; ++i) {
        const QelAnimationTrack* track = node.tracks[i];
        if (track && track->keys) count = std::max(count, track->keyCount);
    }
    return count;
}

// The bones of a character often have keys for their rotation only.
bool IsAnimated(const QelScene& scene) {
    for (const QelAnimation* node = scene.animationList; node; node = node->next) {
        if (node->hasPlacement || CountKeys(*node) > 0) return true;
    }
    return false;
}

// A node with keys for its position only would keep its size when the scene is scaled, so roots get
// the tracks that they lack. Before anything moves: there may be no memory.
void CompleteRootTracks(QelScene* scene, const QelSceneNodes& nodes) {
    for (QelAnimation* node = scene->animationList; node; node = node->next) {
        const int keys = nodes.ParentOf(*node) ? 0 : CountKeys(*node);
        for (const int kind : {kQelPositionTrack, kQelRotationTrack, kQelScaleTrack}) {
            const QelAnimationTrack* present = QelAnimationGetTrack(kind, *node);
            if (keys == 0 || (present && present->keys && present->keyCount > 0)) continue;
            QelAnimationTrack* track = QelCreateAnimationTrack(0, keys);
            if (!track) QelThrowMemoryError();
            for (QelAnimationKey& key : std::span(track->keys, size_t(keys)))
                if (kind == kQelScaleTrack) key.value = {1, 1, 1};
            QelAnimationSetTrack(kind, node, track);
        }
    }
}

// What moves the mesh's positions so that the transform acts after the mesh's own matrix.
std::optional<QelSSEMatrix> ToLocal(const QelSSEMatrix& transform, const QelMesh& mesh) {
    if (!mesh.hasObjectMatrix) return transform;
    const auto fromScene = Inverse(mesh.objectMatrix);
    QEL_ASSERT(fromScene, "The mesh's matrix can't be inverted");
    if (!fromScene) return std::nullopt;
    return *fromScene * transform * mesh.objectMatrix;
}

// Whether all directions are scaled alike. Axes of one length aren't enough: they may be slanted.
bool KeepsAngles(const QelSSEMatrix& m) {
    const QelVector3 x = TransformDirection(m, {1, 0, 0}), y = TransformDirection(m, {0, 1, 0}),
                     z = TransformDirection(m, {0, 0, 1});
    const float size = Dot(x, x);
    return NearlyEqual(QelVector3{size, Dot(y, y), Dot(z, z)} / size, {1, 1, 1}, 1e-5) &&
           NearlyEqual(QelVector3{Dot(x, y), Dot(y, z), Dot(z, x)} / size, {0, 0, 0}, 1e-5);
}

void MoveVertices(QelMesh* mesh, const QelSSEMatrix& transform) {
    const std::optional<QelSSEMatrix> local = ToLocal(transform, *mesh);
    if (!local) return;
    if (IsMirroring(*local)) QelMeshReverseFaces(mesh);
    for (int i = 0; mesh->vertex && i < mesh->vertices; ++i)
        mesh->vertex[i] = TransformPoint(*local, mesh->vertex[i]);
    // A prepared mesh isn't prepared again, and any other keeps its normals.
    const QelSSEMatrix turn = NormalMatrixOf(*local);
    for (int i = 0; mesh->normal && i < mesh->normals; ++i)
        mesh->normal[i] = Normalized(TransformDirection(turn, mesh->normal[i]));
    for (QelMeshFace& face : QelMeshGetFaces(*mesh))
        face.faceNormal = Normalized(TransformDirection(turn, face.faceNormal));
    if (!KeepsAngles(*local)) QelMeshMeasureCreases(mesh); // slow
    for (int i = 0; mesh->tangent && i < mesh->tangents; ++i)
        mesh->tangent[i] = TransformDirection(*local, mesh->tangent[i]);
    for (int i = 0; mesh->binormal && i < mesh->binormals; ++i)
        mesh->binormal[i] = TransformDirection(*local, mesh->binormal[i]);
}

// Its positions are those of another mesh, which move with that.
void MoveInstance(QelMesh* mesh, const QelSSEMatrix& transform) {
    const std::optional<QelSSEMatrix> moved = ToLocal(transform, *mesh->instanceSource);
    const auto back = moved ? Inverse(*moved) : std::nullopt;
    if (!back) return;
    const QelSSEMatrix matrix = mesh->hasObjectMatrix ? mesh->objectMatrix : kQelIdentity;
    mesh->objectMatrix = transform * matrix * *back;
    mesh->hasObjectMatrix = 1;
}

// The positions now include the whole placement.
void ResetPlacement(QelAnimation* node) {
    if (!node || (node->secondName[0] && strncmp(node->secondName, node->name, kQelNameLength)))
        return;
    node->placement = kQelIdentity;
    node->hasPlacement = 0;
}

// Who belongs to whom.
struct Names {
    explicit Names(const QelScene& scene) : meshes(scene.meshList), nodes(scene.animationList) {}

    // The mesh of the node's name. Of several nodes with one name, the first has it.
    const QelMesh* MeshOf(const QelAnimation& node) const {
        return nodes.Find(node.name) == &node ? meshes.Find(node.name) : nullptr;
    }

    const QelRecordNames<QelMesh> meshes;
    const QelSceneNodes nodes;
};

// A pivot is taken off the positions before the mesh's matrix acts. So only positions that move
// take it along, and it has no place of its own.
void MovePivots(QelScene* scene, const Names& names, const QelSSEMatrix& transform,
                bool withGroundPlane) {
    for (QelAnimation* node = scene->animationList; node; node = node->next) {
        const QelMesh* mesh = node->hasPivot ? names.MeshOf(*node) : nullptr;
        if (!mesh || (mesh->meshKind == kQelMeshGroundPlane && !withGroundPlane)) continue;
        if (QelMeshIsBorrowed(*mesh)) mesh = mesh->instanceSource;
        if (const std::optional<QelSSEMatrix> local = ToLocal(transform, *mesh))
            node->pivot = TransformDirection(*local, node->pivot);
    }
}

// Bones without keys carry those below them.
bool CanBePlaced(const QelAnimation& node) {
    return node.hasPlacement || node.isSkeletonRoot ||
           (IsZero(node.placement) &&
            (node.nodeType == 1 || node.nodeType == kQelSkeletonRootType));
}

void MoveKeys(QelAnimation* node, const QelSSEMatrix& transform) {
    QEL_ASSERT(IsZero(node->restMatrix) || Inverse(node->restMatrix),
               "The keyframe's matrix can't be inverted");
    for (int frame = 0; frame < CountKeys(*node); ++frame) {
        const QelSSEMatrix matrix = QelAnimationEvaluateFrame(*node, frame, {});
        QelAnimationSetKeyFromMatrix(transform * matrix, frame, node);
    }
}

// The other nodes count from their parent. The meshes have moved, and theirs is the matrix that
// counts.
void MoveRoots(QelScene* scene, const Names& names, const QelSSEMatrix& transform) {
    for (QelAnimation* node = scene->animationList; node; node = node->next) {
        if (names.nodes.ParentOf(*node)) continue;
        MoveKeys(node, transform);
        const QelMesh* mesh = names.MeshOf(*node);
        if (mesh ? mesh->meshKind == kQelMeshGroundPlane : !CanBePlaced(*node)) continue;
        if (node->hasPlacement && IsZero(node->restMatrix)) node->restMatrix = kQelIdentity;
        node->placement =
            mesh ? QelSSEMatrix(mesh->objectMatrix) : transform * QelSceneNodes::PlacementOf(*node);
        node->hasPlacement = 1;
    }
}

// Without animation the positions move, otherwise the matrices and what plays them. Allocates
// everything before it changes the scene.
void MoveScene(QelScene* scene, const QelSSEMatrix& transform, bool withGroundPlane) try {
    const Names names(*scene);
    CompleteRootTracks(scene, names.nodes);
    const bool isAnimated = IsAnimated(*scene);
    if (!isAnimated) MovePivots(scene, names, transform, withGroundPlane);
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        const bool isGroundPlane = mesh->meshKind == kQelMeshGroundPlane;
        if (isAnimated && !isGroundPlane) {
            mesh->objectMatrix = transform * names.nodes.MatrixOf(*mesh);
            mesh->hasObjectMatrix = 1;
            continue;
        }
        const auto move = QelMeshIsBorrowed(*mesh) ? MoveInstance : MoveVertices;
        if (!isGroundPlane || withGroundPlane) move(mesh, transform);
        ResetPlacement(names.nodes.Find(mesh->name));
    }
    if (isAnimated) MoveRoots(scene, names, transform);
    for (QelCamera* camera = scene->cameraList; camera; camera = camera->next) {
        camera->position = TransformPoint(transform, camera->position);
        camera->target = TransformPoint(transform, camera->target);
    }
} catch (const std::bad_alloc&) {
    QelThrowMemoryError();
}

void MoveLights(QelScene* scene, const QelSSEMatrix& transform, float scale) {
    for (QelLight* light = scene->lightList; light; light = light->next) {
        if (light->type != kQelLightImageBased) {
            const QelVector3 position = TransformPoint(transform, light->position);
            const QelVector3 target = TransformPoint(transform, light->target);
            QelLightSetPositionAndTarget(light, &position, &target);
        }
        for (float* radius : {&light->attenuationOuter, &light->attenuationInner})
            *radius = std::isfinite(*radius) ? *radius * scale : 0;
    }
}

float HeightOf(const QelBoundingBox9& box, uint32_t upAxis) {
    if (upAxis == kQelYUp) return box.yMax - box.yMin;
    return upAxis == kQelZUp ? box.zMax - box.zMin : 0;
}

} // namespace

void QelSceneTransform(QelScene* scene, const QelSSEMatrix& transform) {
    if (scene) MoveScene(scene, transform, false);
}

float QelSceneFitToSize(float targetSize, QelScene* scene, float factor,
                        const QelBoundingBox9* box) {
    if (!scene) return 1;
    const QelBoundingBox9 measured = box ? *box : scene->globalBoundingBox;
    float height = HeightOf(measured, scene->upAxis);
    if (height < 1e-12f) height = targetSize / 2;
    const float scale = targetSize / height * 0.5f * (box ? factor : 1);
    if (!std::isfinite(scale)) return 1;
    const QelSSEMatrix fit = Scaling({scale, scale, scale}) *
                             Translation({-measured.xMin, -measured.yMin, -measured.zCentre});

    MoveScene(scene, fit, true);
    MoveLights(scene, fit, scale);
    for (QelCamera* camera = scene->cameraList; camera; camera = camera->next)
        camera->hostScale *= scale;
    return scale;
}
