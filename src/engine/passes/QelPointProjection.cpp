#include "engine/passes/QelPointProjection.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/camera/QelGLCamera.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/RenderRecord.h"
#include "records/controls/QelPathOverlay.h"
#include "scene/displaylist/QelDLFaces.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lights/QelLights.h"
#include "scene/mesh/QelMeshBarycentric.h"
#include "scene/mesh/QelMeshQueries.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

constexpr QelVector3 kNoHit = {-1e25f, -1e25f, -1e25f};
constexpr QelVector3 kNoLight = {-1e32f, -1e32f, -1e32f};
constexpr QelVector3 kNoOutline = {-1e6f, -1e6f, -1e6f};
constexpr float kNoPath = -1000;

// An entry of the host's list. The normal may be null.
struct Entry {
    QelVector3& point;
    QelVector3* normal;
};

// What lies below a point of the screen, from the near to the far end of the view.
struct Ray {
    float4 start;
    float4 way;
};

Ray GetRay(const QelSSEMatrix& toWorld, const QelVector3& screenPoint) {
    const auto unproject = [&](float depth) {
        const float4 point = toWorld * float4(screenPoint.x, 1 - screenPoint.y, depth, 1);
        return point / float4(point.w);
    };
    const float4 start = unproject(0);
    return {start, unproject(1) - start};
}

void ProjectOntoGround(const Ray& ray, const QelMesh* ground, bool fromMiddle, Entry entry) {
    const auto hit = ground ? QelMeshIntersectRayNearest(*ground, kQelIdentity, ray.start, ray.way)
                            : std::nullopt;
    if (!hit) {
        entry.point = kNoHit;
        if (entry.normal) *entry.normal = kNoHit;
        return;
    }
    entry.point = ToVector3(*hit);
    if (fromMiddle) entry.point -= Centre(ground->untransformedBBox);
    if (entry.normal && ground->normals > 0) *entry.normal = ground->normal[0];
}

// The first three corners of a face, with what each counts at a point of it.
struct WeighedFace {
    const QelMesh& mesh;
    const QelMeshFace& face;
    QelVector3 weights;             // add up to 1
    const QelSkinTransformer* skin; // the pose; null for the mesh as it is

    // The mean of three elements of an array; nothing when an index is outside.
    template <class Vector>
    std::optional<Vector> Mean(const Vector* array, int32_t count, const uint32_t* indices) const {
        if (!array || !indices) return std::nullopt;
        Vector mean{};
        for (int corner = 0; corner < 3; corner++) {
            if (indices[corner] >= static_cast<uint32_t>(std::max(count, 0))) return std::nullopt;
            for (size_t axis = 0; axis < sizeof(Vector) / sizeof(float); axis++)
                mean[axis] += weights[corner] * array[indices[corner]][axis];
        }
        return mean;
    }

    // In the pose that the mesh has now.
    std::optional<QelVector3> Position() const {
        return MeanInPose(mesh.vertex, mesh.vertices, 1, &QelSkinTransformer::SkinPoint);
    }
    std::optional<QelVector3> Normal() const {
        return MeanInPose(mesh.normal, mesh.normals, 0, &QelSkinTransformer::SkinNormal);
    }

private:
    using Bend = float4 (QelSkinTransformer::*)(const float4&, int32_t) const;
    std::optional<QelVector3> MeanInPose(const QelVector3* array, int32_t count, float w,
                                         Bend bend) const {
        const std::optional<QelVector3> unbent = Mean(array, count, face.points);
        if (!skin || !unbent) return unbent;
        float4 mean(0.0f);
        for (int corner = 0; corner < 3; corner++) {
            const uint32_t vertex = face.points[corner];
            const QelVector3& element = array[vertex];
            mean += (skin->*bend)(float4(element.x, element.y, element.z, w),
                                  static_cast<int32_t>(vertex)) *
                    weights[corner];
        }
        return ToVector3(mean);
    }
};

void AnswerTexture(const WeighedFace& face, Entry entry) {
    const auto texture = face.Mean(face.mesh.texture, face.mesh.textures, face.face.textures);
    if (!texture) return;
    entry.point.x = std::clamp(texture->x, 0.0f, 1.0f);
    entry.point.y = std::clamp(1 - texture->y, 0.0f, 1.0f);
}

void AnswerSurface(const WeighedFace& face, const QelSSEMatrix& transform, Entry entry) {
    const std::optional<QelVector3> position = face.Position();
    if (!position) return;
    entry.point = ToVector3(transform * ToPoint(*position));
    const std::optional<QelVector3> normal = face.Normal();
    if (!entry.normal || !normal) return;
    // Stays square to a surface that is stretched.
    const QelSSEMatrix turned =
        Transposed(AffineInverse(WithoutTranslation(transform)).value_or(transform));
    *entry.normal = Normalized(TransformDirection(turned, *normal));
}

class FaceProjection {
public:
    FaceProjection(const QelBoundRecord& bound, const QelGLCamera& camera)
        : fBound(bound), fState(*bound.state), fCamera(camera) {}

    void Run() const {
        const auto toWorld = fCamera.GetNormalizedUnprojectionMatrix(QelCameraSpace::kWorld);
        if (!toWorld || !fState.projectedPoints || !fState.faceList) return;
        for (int i = 0; i < fState.faceListCount; i++) {
            const Entry entry{fState.projectedPoints[i],
                              fState.projectedNormals ? fState.projectedNormals + i : nullptr};
            if (fState.faceList[i] == kQelNoProjectionFace)
                AnswerRay(GetRay(*toWorld, entry.point), entry);
            else
                AnswerFace(static_cast<int32_t>(fState.faceList[i]), entry);
        }
    }

private:
    void AnswerRay(const Ray& ray, Entry entry) const {
        const uint32_t mode = fState.pointProjectionMode;
        if (mode != kProjectToRay) {
            ProjectOntoGround(ray, fBound.groundPlane, mode == kProjectToGround, entry);
            return;
        }
        entry.point = ToVector3(ray.start);
        if (entry.normal) *entry.normal = ToVector3(ray.way);
    }

    void AnswerFace(int32_t id, Entry entry) const {
        const auto place =
            QelDLFindFace(fBound.displayList ? fBound.displayList->rootNode : nullptr, id);
        QEL_ASSERT(place, "Failed to find QelMesh object by faceID!", id);
        if (!place) return;
        const bool indexOK = place->Face().numPoints >= 3;
        QEL_ASSERT(indexOK, "Bad FaceIndex in projection function", place->Face().numPoints);
        if (!indexOK) return;

        const QelSkinTransformer pose(place->mesh, place->node, 0);
        const QelSSEMatrix toWorld = place->node->matrix;
        const float4 screenPoint(entry.point.x, entry.point.y, 0, 1);
        const QelVector3 weights =
            QelMeshComputeFaceBarycentric(
                fCamera.GetProjectionMatrix() * fCamera.GetModelViewMatrix() * toWorld,
                *place->mesh, place->face, screenPoint, pose.IfValid())
                .value_or(QelVector3{0, 0, 0});
        const float sum = weights.x + weights.y + weights.z;
        QEL_ASSERT(sum > 0, "Bad projection point!");
        if (!(sum > 0)) return;

        const WeighedFace face{*place->mesh, place->Face(), weights / sum, pose.IfValid()};
        if (fState.pointProjectionMode == kProjectToTexture)
            AnswerTexture(face, entry);
        else
            AnswerSurface(face, GetAnswerSpace(toWorld), entry);
    }

    // Where the host wants its positions.
    QelSSEMatrix GetAnswerSpace(const QelSSEMatrix& toWorld) const {
        const QelSSEMatrix toEye = fCamera.GetModelViewMatrix() * toWorld;
        switch (fState.pointProjectionArgument) {
            case 0:
                return fCamera.GetObjectTransform() * toEye;
            case 1:
                return toEye;
            case 2:
                return toWorld;
            default:
                return QelSSEMatrix::Identity();
        }
    }

    const QelBoundRecord& fBound;
    const QelRenderState& fState;
    const QelGLCamera& fCamera;
};

QelVector3 ProjectLight(QelLight* light, const QelMatrix& transform, const QelGLCamera& camera) {
    if (light->type != kQelLightSpot && light->type != kQelLightPoint) {
        light->transform = transform;
        return kNoLight;
    }
    QelLightMoveTo(light, transform);
    const QelVector3 place = ToVector3(camera.ProjectPoint(light->position));
    constexpr float kFarthest = 1e35f;
    QEL_ASSERT(std::fabs(place.x) < kFarthest, "Engine: Bad Light X coordinate");
    QEL_ASSERT(std::fabs(place.y) < kFarthest, "Engine: Bad Light Y coordinate");
    return place;
}

void ProjectLights(const QelBoundRecord& bound, const QelGLCamera& camera) {
    QelVector3* place = bound.state->projectedPoints;
    if (!place || !bound.displayList) return;
    for (QelDLNode* node : QelDLWalk(bound.displayList->rootNode))
        if (QelLight* light = QelDLLightOf(*node))
            *place++ = ProjectLight(light, node->matrix, camera);
}

void ProjectOutlines(const QelBoundRecord& bound, const QelGLCamera& camera) {
    const QelOverlayState& overlay = bound.record->overlayState;
    QEL_ASSERT(overlay.selectedNodeCount == 1,
               "Outlines can only be projected for one selected object");
    const QelDLNode* object =
        overlay.selectedNodeCount > 0 && overlay.selectedNodes ? overlay.selectedNodes[0] : nullptr;
    QelVector3* place = bound.state->projectedPoints;
    QelVector3* pathNumber = bound.state->projectedNormals;
    if (!object || !place || !overlay.pathOverlays) return;

    for (int i = 0; i < overlay.pathOverlayCount; i++) {
        const QelPathOverlay* group = overlay.pathOverlays[i];
        if (!QEL_ASSERT(group && (group->paths || !group->pathCount))) return;
        for (uint64_t number = 0; number < group->pathCount; number++) {
            const QelOutlinePath& path = group->paths[number];
            const bool isWanted = path.closed & 0xFF00;
            for (uint64_t k = 0; k < path.pointCount; k++) {
                const QelVector3 point = TransformPoint(object->matrix, path.points[k]);
                *place++ = isWanted ? ToVector3(camera.ProjectPoint(point)) : kNoOutline;
                if (pathNumber)
                    *pathNumber++ = {isWanted ? static_cast<float>(number) : kNoPath, kNoPath,
                                     kNoPath};
            }
        }
    }
}

void AnswerMatrices(const QelRenderState& state, const QelGLCamera& camera) {
    if (state.projectionMatrixOut) *state.projectionMatrixOut = camera.GetProjectionMatrix();
    if (state.modelviewMatrixOut) *state.modelviewMatrixOut = camera.GetModelViewMatrix();
}

} // namespace

void QelProjectPoints(const QelBoundRecord& bound, const QelGLCamera& camera) {
    QelLogPrint("----- POINT PROJECTION ENGINE CALL! ----- \n");
    switch (bound.state->pointProjectionMode) {
        case kProjectLights:
            return ProjectLights(bound, camera);
        case kProjectOutlines:
            return ProjectOutlines(bound, camera);
        case kProjectionMatrices:
            return AnswerMatrices(*bound.state, camera);
        default:
            return FaceProjection(bound, camera).Run();
    }
}
