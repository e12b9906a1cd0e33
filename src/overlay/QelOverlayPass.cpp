#include "overlay/QelOverlayPass.h"

#include <GL/gl.h>

#include <algorithm>

#include "base/QelLog.h"
#include "gl/context/QelGLContextManager.h"
#include "gl/context/QelGLGuards.h"
#include "math/shapes/QelRectangle.h"
#include "overlay/QelGLOverlayRenderer.h"
#include "overlay/QelItemBuffer.h"
#include "overlay/QelMirroredPart.h"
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
    std::ranges::copy(report->directions.axes, settings.axisScreenDeltas);
    std::ranges::copy(report->directions.discs, settings.rotationDiscScreenOffsets);
}

// Calls `draw` for each view, with OpenGL set to its place.
template <typename Draw>
void ForEachView(const RenderRecord& record, std::span<const QelOverlayView> views,
                 const QelOverlayTools& tools, const Draw& draw) {
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_SCISSOR_BIT);
    for (const QelOverlayView& view : views) {
        const QelRect& place = view.viewport;
        std::optional<QelMirroredPart> mirrored;
        if (view.mirrored) mirrored.emplace(place);
        const int width = WidthOf(place), height = HeightOf(place);
        glViewport(place.left, place.top, width, height);
        glScissor(place.left, place.top, width, height); // wide lines reach over the border
        glEnable(GL_SCISSOR_TEST);
        draw(QelOverlayInput{view.camera, **record.data, *record.displayList, record.renderState,
                             record.overlayState, &record.printSettings, tools.sceneryFor(view),
                             place, tools.showsNormals});
    }
}

bool HasScene(const RenderRecord& record) {
    return record.data && *record.data && record.displayList;
}

bool FindControls(QelGLOverlayRenderer& renderer, RenderRecord& record,
                  std::span<const QelOverlayView> views, const QelOverlayTools& tools) {
    const auto loan = tools.context.BorrowExtraBuffer();
    if (!loan) return false;
    const bool found =
        QelDrawItemBuffer(*loan, record.renderState.itemBuffer, BackgroundKey(record), [&] {
            ForEachView(record, views, tools, [&](const QelOverlayInput& input) {
                renderer.RenderControlFaceIDs(input);
            });
        });
    if (found) TellAxes(renderer.AxisReport(), record.overlayState.currentWidgetRenderSettings);
    return found;
}

} // namespace

void QelDrawOverlayPass(QelGLOverlayRenderer& renderer, RenderRecord& record,
                        std::span<const QelOverlayView> views, const QelOverlayTools& tools) {
    if (!HasScene(record)) return;
    QelRenderState& state = record.renderState;
    state.canvasControls = &renderer.Controls();
    if (state.currentRenderSettings.face_style == k3DStyleFaceIDs)
        FindControls(renderer, record, views, tools);
    else
        ForEachView(record, views, tools,
                    [&](const QelOverlayInput& input) { renderer.Render(input); });
}

bool QelFindControls(QelGLOverlayRenderer& renderer, RenderRecord& record,
                     std::span<const QelOverlayView> views, const QelOverlayTools& tools) {
    if (!HasScene(record)) return false;
    record.renderState.canvasControls = &renderer.Controls();
    QelLogPrint(">>>>> Rendering On Canvas Control FaceIDs...\n");
    try {
        const bool found = FindControls(renderer, record, views, tools);
        if (found) QelLogPrint(">>>>> Finished!\n");
        return found;
    } catch (...) {
        QelLogPrint("ERROR!: Canvas FaceID rendering threw!!!!!!!!!!!!!!\n");
        return false;
    }
}

void QelWithdrawControls(QelGLOverlayRenderer& renderer, RenderRecord& record) {
    QelCanvasControlArray*& controls = record.renderState.canvasControls;
    if (controls == &renderer.Controls()) controls = nullptr;
}
