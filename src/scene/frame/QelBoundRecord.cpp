#include "scene/frame/QelBoundRecord.h"

#include "base/QelAssert.h"
#include "records/QelScene.h"
#include "records/RenderRecord.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/mesh/QelMeshArrays.h"

QelBoundRecord QelBindRecord(RenderRecord* record) {
    QelBoundRecord bound;
    if (!record) return bound;
    bound.record = record;
    bound.state = &record->renderState;
    QEL_ASSERT(record->data, "The record doesn't lead to a scene");
    if (record->overlayState.currentWidgetRenderSettings.drawAxisWidgetOnly == 1) return bound;
    if (record->data) bound.scene = *record->data;
    bound.displayList = record->displayList;
    return bound;
}

QelBoundRecord QelReadSceneForFrame(QelBoundRecord bound) {
    constexpr float kPrintPreviewLight = 0.125f;

    bound.groundPlane = QelDLGetVisibleGroundPlaneMesh(bound.displayList);
    if (bound.state && bound.state->printPreview)
        bound.ambientColor = {kPrintPreviewLight, kPrintPreviewLight, kPrintPreviewLight};
    else if (const QelScene* scene = bound.scene)
        for (int channel = 0; channel < 3; channel++)
            bound.ambientColor[channel] =
                scene->ambientColor[channel] + scene->extraAmbientColor[channel];
    return bound;
}

bool QelIsRenderingVolume(const QelBoundRecord& bound) {
    if (!bound.state) return false;
    const QelRenderState& state = *bound.state;
    return state.currentRenderSettings.renderVolume ||
           (state.clipPlane.enabled && state.contextRenderSettings.renderVolume) ||
           QelSceneIsVolume(bound.scene);
}

bool QelSceneIsVolume(const QelScene* scene) {
    return scene && scene->meshList && QelMeshIsVolume(*scene->meshList);
}
