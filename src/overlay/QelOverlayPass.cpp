#include "overlay/QelOverlayPass.h"

#include <algorithm>

#include "gl/context/QelGLContextManager.h"
#include "overlay/QelGLOverlayRenderer.h"
#include "overlay/QelItemBuffer.h"
#include "overlay/QelOverlayLights.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderStyle.h"
#include "records/RenderRecord.h"

namespace {

// While the lighting-effects filter runs, a drag anywhere moves the selected light.
uint32_t BackgroundKey(const RenderRecord& record) {
    constexpr uint32_t kSpotLight = 0x20, kPointLight = 0x34;
    if (!record.renderState.lightingEffectsMode) return 0;
    uint32_t key = 0;
    for (const auto& [light, selected, hovered] :
         QelFindOverlayLights(*record.displayList, record.overlayState)) {
        if (selected && light.type == kQelLightSpot) return kSpotLight;
        if (selected && light.type == kQelLightPoint) key = kPointLight;
    }
    return key;
}

void TellAxes(const std::optional<QelAxisReport>& report, QelWidgetRenderSettings& settings) {
    if (!report) return;
    settings.axisWidgetScreenPosition = report->screenPosition;
    std::ranges::copy(report->axisScreenDeltas, settings.axisScreenDeltas);
    std::ranges::copy(report->rotationDiscScreenOffsets, settings.rotationDiscScreenOffsets);
}

} // namespace

void QelDrawOverlayPass(QelGLOverlayRenderer& renderer, RenderRecord& record,
                        const QelGLCamera& camera, const QelOverlayTools& tools) {
    if (!record.data || !*record.data || !record.displayList) return;
    QelRenderState& state = record.renderState;
    QelOverlayInput input = {camera, **record.data,       *record.displayList,
                             state,  record.overlayState, &record.printSettings};
    if (state.currentRenderSettings.face_style != k3DStyleFaceIDs) {
        input.drawSceneDepth = tools.drawSceneDepth;
        renderer.Render(input);
    } else if (const auto loan = tools.context.BorrowExtraBuffer()) {
        QelDrawItemBuffer(*loan, state.itemBuffer, BackgroundKey(record),
                          [&] { renderer.RenderControlFaceIDs(input); });
        TellAxes(renderer.AxisReport(), record.overlayState.currentWidgetRenderSettings);
    }
    state.canvasControls = &renderer.Controls();
}

void QelWithdrawControls(QelGLOverlayRenderer& renderer, RenderRecord& record) {
    QelCanvasControlArray*& controls = record.renderState.canvasControls;
    if (controls == &renderer.Controls()) controls = nullptr;
}
