#include "engine/plan/QelMainCamera.h"

#include "base/QelMemory.h"
#include "engine/plan/QelReportBadInput.h"
#include "gl/camera/QelDepthInView.h"
#include "math/QelSSEVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/views/QelScenePlacement.h"
#include "records/QelScene.h"
#include "records/RenderRecord.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/section/QelSectionSheet.h"

namespace {

bool IsGroundInView(const QelBoundRecord& bound) {
    constexpr float kInvisible = 0.9999f;
    if (bound.state->useRaytracer) return false; // it has no clip planes
    if (bound.state->currentRenderSettings.face_style == k3DStyleDepth) return false;
    if (bound.record->overlayState.showGroundPlane) return true;
    if (!bound.groundPlane) return false;
    const QelMaterial* material = QelDLGetGroundPlaneMaterial(bound.displayList);
    return !material || material->transparency <= kInvisible;
}

// The room that the 3D printer has.
QelBoundingBox9 GetPrintVolumeBox(const QelBoundRecord& bound) {
    const auto volume =
        QelComputeBuildVolume(*bound.state, *bound.scene, bound.record->printSettings);
    return volume ? volume->box : bound.scene->globalBoundingBox;
}

// For smooth edges the host asks for a picture of twice the size, and shrinks it.
float GetScaleFactor(const QelBoundRecord& bound) {
    const bool mayBeLarger =
        bound.record->drawBuffer.pixels && bound.state->renderQuality == kRenderQualityHigh;
    return mayBeLarger && bound.state->currentRenderSettings.qualityFactor > 1 ? 2 : 1;
}

void AddMesh(const QelDLNode& node, const QelMesh& mesh, QelDepthInView* view) {
    const QelBoundingBox9& box = mesh.untransformedBBox;
    const QelDLBoneInformation* pose = node.boneInformation;
    if (!pose || !pose->boneMatrices || mesh.numBones <= 0) return view->AddBox(box, node.matrix);
    // Each point lies between the places where its bones alone would take it.
    for (int bone = 0; bone < mesh.numBones; ++bone)
        view->AddBox(box, QelSSEMatrix(node.matrix) * pose->boneMatrices[bone]);
}

// How far the eyes of a stereo picture stand from the camera.
float GetEyeOffset(const QelGLCamera& camera, const QelRenderSettings& settings) {
    if (!settings.stereoEnabled) return 0;
    const QelGLCamera right = camera.MakeOffsetViewCamera(1, settings);
    return Length(right.GetEyePosition() - camera.GetEyePosition());
}

// None when the host has measured a mesh badly.
std::optional<QelDepthInView> MeasureView(const QelBoundRecord& bound, const QelGLCamera& camera,
                                          bool groundInView) {
    const QelRenderState& state = *bound.state;
    QelDepthInView view(camera, GetEyeOffset(camera, state.currentRenderSettings));
    QelDLNode* root = bound.displayList ? bound.displayList->rootNode : nullptr;
    for (const QelDLNode* node : QelDLWalk(root)) {
        const QelMesh* mesh = groundInView ? QelDLMeshOf(*node) : QelDLModelOf(*node);
        if (!mesh || QelDLGetNodeRenderFlags(node) == QEL_DL_HIDDEN) continue;
        const bool isMeasured = CountFlatAxes(mesh->untransformedBBox) < 3;
        if (isMeasured)
            AddMesh(*node, *mesh, &view);
        else if (mesh->vertices > 0 || QelMeshIsVolume(*mesh))
            return std::nullopt;
    }
    if (const auto sheet = QelGetSectionSheet(state, bound.scene->globalBoundingBox))
        view.AddSheet(*sheet);
    if (!groundInView) return view;
    const float4 up = QelGetGroundPlane(state, *bound.scene, false).normal;
    for (const QelBoundingBox9& box : {state.initialBoundingBox, bound.scene->globalBoundingBox})
        view.AddGround(float4(box.xMin, box.yMin, box.zMin, 1), up); // the grid's and the mirror's
    return view;
}

// Controls may stand before the scene, and a host may read depths: there the planes stay.
bool MayFitDepth(const QelBoundRecord& bound) {
    const QelOverlayState& overlay = bound.record->overlayState;
    return !overlay.overlayPass && !overlay.printVolumeView && !bound.state->useRaytracer &&
           bound.state->currentRenderSettings.face_style != k3DStyleDepth;
}

} // namespace

QelGLCamera QelMakeMainCamera(const QelBoundRecord& bound) {
    if (!bound.scene) QelRefuse("There is no scene");
    QelReportBadInput(bound);
    const QelRenderState& state = *bound.state;
    QelCameraSetup setup(*bound.scene, state);
    setup.groundInView = IsGroundInView(bound);
    if (bound.record->overlayState.printVolumeView) {
        setup.sceneBox = setup.referenceBox = GetPrintVolumeBox(bound);
        setup.groundInView = false;
    }
    QelGLCamera camera;
    camera.SetScaleFactor(GetScaleFactor(bound));
    camera.SetViewParameters(bound.record->drawBuffer);
    camera.SetFromRenderState(setup);
    if (!camera.SeesSpace()) QelRefuse("The camera's view has no extent");
    if (MayFitDepth(bound))
        if (const auto seen = MeasureView(bound, camera, setup.groundInView))
            camera.FitDepth(*seen);
    return camera;
}
