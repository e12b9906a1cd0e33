#include "engine/plan/QelMainCamera.h"

#include "base/QelMemory.h"
#include "engine/plan/QelReportBadInput.h"
#include "math/views/QelScenePlacement.h"
#include "records/QelScene.h"
#include "records/RenderRecord.h"
#include "scene/displaylist/QelDLBounds.h"
#include "scene/displaylist/QelDLMaterials.h"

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
    // Controls may stand before the scene.
    if (setup.groundInView && !bound.record->overlayState.overlayPass) {
        constexpr uint32_t kAll = QEL_DL_HIDDEN | QEL_DL_CASTS_SHADOWS | QEL_DL_RECEIVES_SHADOWS |
                                  QEL_DL_CATCHES_SHADOWS | QEL_DL_CATCHER_CASTS_SHADOWS;
        const QelBoundingBox9& box = setup.referenceBox;
        camera.SkipEmptySpace(QelDLComputeBoundingBox(bound.displayList, QelSSEMatrix::Identity(), kAll),
                              {box.xMin, box.yMin, box.zMin});
    }
    return camera;
}
