#include "engine/plan/QelDescribeFrame.h"

#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"
#include "records/engine/QelPostProcessing.h"
#include "scene/frame/QelBoundRecord.h"

QelSceneInput QelDescribeScene(const QelBoundRecord& bound) {
    QelSceneInput scene;
    scene.scene = bound.scene;
    scene.displayList = bound.displayList;
    scene.state = bound.state;
    scene.print = &bound.record->printSettings;
    scene.printVolumeView = bound.record->overlayState.printVolumeView;
    scene.ambientColor = bound.ambientColor;
    scene.groundPlane = bound.groundPlane;
    scene.repairColors = bound.repairColors;
    return scene;
}

QelGLTarget QelDescribeTarget(const RenderRecord& record, uint32_t postProcessing,
                              const QelGLSupports& supports) {
    constexpr uint32_t kMostFaces = 12'000'000;
    const QelRenderState& state = record.renderState;
    const QelDrawBuffer& buffer = record.drawBuffer;
    const QelRect& area = buffer.pixels ? buffer.tileRect : state.viewRect;
    QelGLTarget target;
    target.width = WidthOf(area);
    target.height = HeightOf(area);
    target.supports = &supports;
    target.keepsTransmittance = postProcessing & kQelPostProcessInvertAlpha;
    target.interactive = !buffer.pixels || state.renderQuality == kRenderQualityLow;
    // On the screen, gaps would be seen.
    const bool mayThinOut = buffer.pixels && state.renderQuality != kRenderQualityHigh;
    target.faceBudget = mayThinOut ? kMostFaces : 0;
    return target;
}
