#include "editing/operations/QelSceneTransforms.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "editing/animation/QelAnimationFrames.h"
#include "math/matrix/QelMatrix.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelRecordList.h"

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

bool IsAnimated(const QelScene& scene) {
    for (const QelAnimation* node = scene.animationList; node; node = node->next) {
        const QelAnimationTrack* track = node->tracks[0];
        if (node->hasPlacement || (track && track->keyCount > 0)) return true;
    }
    return false;
}

void MoveVertices(QelMesh* mesh, const QelSSEMatrix& transform) {
    QelSSEMatrix local = transform;
    if (mesh->hasObjectMatrix) {
        const auto fromScene = Inverse(mesh->objectMatrix);
        QEL_ASSERT(fromScene, "The mesh's matrix can't be inverted");
        if (!fromScene) return;
        local = *fromScene * transform * mesh->objectMatrix;
    }
    for (int i = 0; mesh->vertex && i < mesh->vertices; ++i)
        mesh->vertex[i] = TransformPoint(local, mesh->vertex[i]);
}

// The positions now include the whole placement.
void ResetPlacement(QelAnimation* node) {
    if (!node || (node->secondName[0] && strncmp(node->secondName, node->name, kQelNameLength)))
        return;
    node->placement = kQelIdentity;
    node->hasPlacement = 0;
}

// Only roots carry their mesh; what is below another node moves with that.
void MoveAnimatedMesh(QelMesh* mesh, QelAnimation* node, const QelSSEMatrix& transform) {
    if (node && (node->parentId != kQelNoAnimationParent || !mesh->hasObjectMatrix)) return;
    if (!mesh->hasObjectMatrix) mesh->objectMatrix = kQelIdentity;
    mesh->hasObjectMatrix = 1;
    mesh->objectMatrix = transform * mesh->objectMatrix;
    if (!node) return;
    if (node->hasPlacement && IsZero(node->restMatrix)) node->restMatrix = kQelIdentity;
    node->placement = mesh->objectMatrix;
    node->hasPlacement = 1;
}

void MoveMeshes(QelScene* scene, const QelSSEMatrix& transform, bool isAnimated,
                bool withGroundPlane) {
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (mesh->isInstance) continue;
        QelAnimation* node = QelFindRecordByName(&scene->animationList, mesh->name);
        const bool isGroundPlane = mesh->meshKind == kQelMeshGroundPlane;
        if (isAnimated && !isGroundPlane) {
            MoveAnimatedMesh(mesh, node, transform);
            continue;
        }
        if (!isGroundPlane || withGroundPlane) MoveVertices(mesh, transform);
        ResetPlacement(node);
    }
}

void MoveCameras(QelScene* scene, const QelSSEMatrix& transform) {
    for (QelCamera* camera = scene->cameraList; camera; camera = camera->next) {
        camera->position = TransformPoint(transform, camera->position);
        camera->target = TransformPoint(transform, camera->target);
    }
}

// No mesh carries the root of a skeleton, so it has to be moved separately.
void MoveSkeletonRoot(QelAnimation* node, const QelSSEMatrix& transform) {
    if (node->hasPlacement && node->isSkeletonRoot) node->placement = transform * node->placement;
}

void MoveKeys(QelAnimation* node, const QelSSEMatrix& transform, bool skipIdentity) {
    const int keys = CountKeys(*node);
    for (int frame = 0; frame < keys; ++frame) {
        const QelSSEMatrix matrix = QelAnimationEvaluateFrame(*node, frame, {});
        if (skipIdentity && IsIdentity(matrix)) continue;
        QelAnimationSetKeyFromMatrix(transform * matrix, frame, node);
    }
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
    if (!scene) return;
    const bool isAnimated = IsAnimated(*scene);
    MoveMeshes(scene, transform, isAnimated, false);
    MoveCameras(scene, transform);

    for (QelAnimation* node = scene->animationList; node; node = node->next) {
        if (IsZero(node->restMatrix)) continue;
        const bool isInvertible = Inverse(node->restMatrix).has_value();
        QEL_ASSERT(isInvertible, "The keyframe's matrix can't be inverted");
        if (!isInvertible) continue;
        const bool canBePlaced = node->nodeType == 1 || node->nodeType == 7;
        if (node->hasPlacement) {
            MoveSkeletonRoot(node, transform);
        } else if (canBePlaced && IsZero(node->placement)) {
            node->placement = transform;
            node->hasPlacement = 1;
        }
        MoveKeys(node, transform, false);
    }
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

    MoveMeshes(scene, fit, IsAnimated(*scene), true);
    MoveCameras(scene, fit);
    for (QelCamera* camera = scene->cameraList; camera; camera = camera->next)
        camera->hostScale *= scale;
    MoveLights(scene, fit, scale);
    for (QelAnimation* node = scene->animationList; node; node = node->next) {
        MoveSkeletonRoot(node, fit);
        if (node->hasPivot) node->pivot = TransformPoint(fit, node->pivot);
        MoveKeys(node, fit, true);
    }
    return scale;
}
