#include "engine/plan/QelFrameLog.h"

#include "base/QelFormat.h"
#include "base/QelLog.h"
#include "engine/plan/QelSideLook.h"
#include "gl/draw/QelGLDrawTotals.h"
#include "records/RenderRecord.h"
#include "scene/frame/QelBoundRecord.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

const char* NameKind(const QelBoundRecord& bound) {
    const QelOverlayState& overlay = bound.record->overlayState;
    const uint64_t style = bound.state->currentRenderSettings.face_style;
    if (overlay.overlayPass) return "OVERLAY>";
    if (overlay.currentWidgetRenderSettings.drawAxisWidgetOnly) return "AXIS WIDGET>";
    if (style == k3DRenderMaterialPreview) return "MATERIAL PREVIEW>";
    if (style == k3DStyleGeometryPreview) return "GEOMETRY PREVIEW>";
    const bool isQuick = bound.state->renderQuality == kRenderQualityLow;
    return isQuick && style != k3DProjectScreenCoords ? "INTERACTIVE> " : "";
}

const char* NameFaces(const QelBoundRecord& bound) {
    const QelRenderSettings& settings = bound.state->currentRenderSettings;
    if (QelDrawsFacesIn(settings, k3DStyleFaceIDs))
        return bound.record->overlayState.overlayPass ? "OVERLAY FACE IDS> " : "REGULAR FACE IDS> ";
    if (QelDrawsFacesIn(settings, k3DStyleUnlitTexture)) return "UNLIT> ";
    if (!QelDrawsFacesIn(settings, k3DStyleSmooth)) return "";
    return settings.projection == QEL_PROJECT_REVERSE_TEXTURE ? "REVERSE PROJECTION> "
                                                              : "DEFAULT SHADING> ";
}

} // namespace

void QelLogFrameStart(const QelBoundRecord& bound) {
    gQelGLDrawTotals = {};
    QelLogClearPrefix();
    QelLogPrint("\n******************** RENDERING STARTS *************************** ");
    QelLogPushPrefix(NameKind(bound));

    const QelRenderSettings& settings = bound.state->currentRenderSettings;
    const int quality = bound.state->renderQuality;
    if (quality == kRenderQualityLow)
        QelLogPrint("\n **************** Interactive Render Pass ************************* \n");
    if (quality == kRenderQualityFinal && settings.face_style != k3DStyleRayTraced &&
        settings.face_style != k3DProjectScreenCoords)
        QelLogPrint("--- ERROR: PASS is Final Quality, but style is not Raytraced!! (pass #%d)\n",
                    bound.state->progressivePass);
    if (bound.state->lightingEffectsMode)
        QelLogPrint("### NO SHADOW SUPPORT: LIGHTING EFFECTS RUNNING! ###\n");
    if (settings.render_faces)
        QelLogPrint("PASS %s", QelGetRenderStyleName(settings.face_style).c_str());
    else
        QelLogPrint(" NO FACES ");
    QelLogPushPrefix(NameFaces(bound));
    if (settings.render_edges) QelLogPrint(" GL_LINES ");
    if (settings.render_points) QelLogPrint(" GL_POINTS ");
    if (!settings.renderVolume) return;
    QelLogPrint("\nPASS RenderVolume\n");
    if (!QelSceneIsVolume(bound.scene))
        QelLogPrint("ERROR: Scene is not a volume, yet Volume Rendering is requested!!! \n");
    QelLogPushPrefix("VOLUME> ");
}

void QelLogFrameEnd() {
    QelLogClearPrefix();
    const QelGLDrawTotals& totals = gQelGLDrawTotals;
    QelLogPrint("\n********* TOTAL BYTES PUSHED TO GPU GEOMETRY: %s bytes ************\n",
                QelFormatWithThousands(totals.geometryBytes));
    QelLogPrint(
        "\n********* TOTAL TRIANGLES RENDERED WITH ALL GPU (FASTEST) : %s triangles **********\n",
        QelFormatWithThousands(totals.gpuTriangles));
    QelLogPrint(
        "\n********* TOTAL TRIANGLES RENDERED WITH MEMORY INDICES (SLOWER) : %s triangles "
        "*********\n",
        QelFormatWithThousands(totals.memoryTriangles));
}
