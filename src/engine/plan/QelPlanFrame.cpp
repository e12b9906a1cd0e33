#include "engine/plan/QelPlanFrame.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/QelAssert.h"
#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "engine/plan/QelPlanLayers.h"
#include "engine/plan/QelSideBySide.h"
#include "engine/plan/QelSideLook.h"
#include "gl/context/QelGLContextManager.h"
#include "gl/cut/QelCutSides.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelScene.h"
#include "records/RenderRecord.h"
#include "records/engine/QelErrorCode.h"
#include "records/engine/QelPostProcessing.h"
#include "scene/frame/QelViewNumber.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

bool ShowsGlass(const QelRenderSettings& settings) {
    return settings.render_faces && !QelShowsExactColors(settings) &&
           !(settings.face_style & (kQelStylesWithoutGlass | k3DStyleRayTraced));
}

// One sees through the ground, too, wherever it shows nothing.
bool ShowsTransparency(const QelBoundRecord& bound, bool hasGlass) {
    return (bound.groundPlane || hasGlass) && (ShowsGlass(bound.state->currentRenderSettings) ||
                                               ShowsGlass(bound.state->contextRenderSettings));
}

// Who draws the scene, and what lies between the halves of one that is cut.
QelNeededRenderers FindNeededRenderers(const QelBoundRecord& bound, const QelGLReadiness& gl) {
    const QelRenderState& state = *bound.state;
    const QelRenderSettings &current = state.currentRenderSettings,
                            &context = state.contextRenderSettings;
    if (current.projection != QEL_PROJECT_SCREEN || bound.record->overlayState.printVolumeView ||
        QelShowsVolume(bound))
        return {.gl = true, .raytrace = false};

    const bool floatPixels = bound.record->drawBuffer.bitsPerPixel == 32;
    QelNeededRenderers needed = {};
    const auto addHalf = [&](const QelRenderSettings& half) {
        if (const auto planned = QelPlanHalf(half, state.renderQuality, gl, floatPixels))
            (planned->IsTraced() ? needed.raytrace : needed.gl) = true;
    };
    addHalf(current);
    if (!QelIsInHalves(state)) return needed;
    addHalf(context);
    const QelClipPlaneSettings& cut = state.clipPlane;
    if (cut.drawIntersection || (cut.drawPlane && cut.planeOpacity > 0)) needed.gl = true;
    // The ground lies over lines behind a traced half, and under that half. But OpenGL would spoil
    // the colours of floats.
    if (bound.groundPlane && !floatPixels && current.render_faces && QelDrawsSurfaces(context) &&
        !context.render_faces)
        needed.gl = true;
    return needed;
}

// Whether the picture has pixels that let some of the background through.
bool HasSoftPixels(const QelBoundRecord& bound, const QelFramePlan& plan, bool hasGlass) {
    const QelRenderState& state = *bound.state;
    const bool isBlurred = QelRenderStateIsBlurred(state) && !plan.overlayToScreen;
    // Smooth lines have soft rims.
    const bool hasLines = state.currentRenderSettings.render_edges ||
                          (state.clipPlane.enabled && state.contextRenderSettings.render_edges);
    return plan.isMixed || bound.record->drawBuffer.bitsPerPixel == 32 ||
           ShowsTransparency(bound, hasGlass) || isBlurred || hasLines || QelIsHalfScan(state);
}

bool HasLens(const QelRenderSettings& settings, const QelDrawBuffer& buffer) {
    const uint32_t type = settings.stereoType;
    const bool namesFaces =
        settings.face_style == k3DStyleFaceIDs ||
        (settings.face_style == k3DStyleUnlitTexture && !settings.unlitOverride);
    if (!settings.stereoEnabled || namesFaces || settings.projection != QEL_PROJECT_SCREEN)
        return false;
    return type == k3DStereoAlioscopy ||
           (buffer.pixels && (type == k3DStereoVerticalInterlaced || QelIsSideBySide(type)));
}

int CountViews(const QelRenderState& state, const QelDrawBuffer& buffer, bool hasLens) {
    const QelRenderSettings& settings = state.currentRenderSettings;
    if (!settings.stereoEnabled) return 1;
    if (settings.stereoType == k3DStereoAlioscopy) return kAlioscopyViews;
    if (settings.stereoType != k3DStereoVerticalInterlaced || !hasLens) return 2;
    // Each view needs a column of the picture, and all tiles must show the same views.
    return std::min(QelGetLenticularViewCount(state), std::max(buffer.sceneSize.width, 2));
}

QelLenticularSettings PlanLens(const QelRenderSettings& settings, const QelRect& tile, int views) {
    const uint32_t type = settings.stereoType;
    QelLenticularSettings lens;
    lens.sideBySide = QelIsSideBySide(type);
    lens.reversed = type == k3DStereoSideBySideCrossEyed;
    lens.mirrorsEvenViews = type == k3DStereoSideBySideMirrorSplit;
    if (settings.stereoViewIndex > 0 || type != k3DStereoVerticalInterlaced) return lens;
    const int left = std::abs(tile.left % views), right = std::abs(tile.right % views);
    if (left) lens.leftPadding = tile.left > 0 ? left : views - left;
    if (right) lens.rightPadding = tile.right > 0 ? views - right : right;
    QelLogPrint("\n-- Lenticular rendering mode ON!..\n");
    return lens;
}

bool CanRenderAxisWidget(const QelBoundRecord& bound, const QelGLReadiness& gl) {
    const char* reason = nullptr;
    if (!gl.usable)
        reason = "GL is reported as NOT SUPPORTED";
    else if (!(bound.record->overlayState.currentWidgetRenderSettings.axisWidgetVisibilityFlags &
               1))
        reason = "axisWidgetVisibilityFlags say it's INVISIBLE";
    else if (bound.state->currentRenderSettings.render_faces &&
             bound.state->currentRenderSettings.face_style == k3DStyleRayTraced)
        reason = "facestyle say it's RAYTRACED (?\?\?\?\?\?)";
    if (reason) QelLogPrint("ERROR: we are asked to render axis widget, but %s.\n", reason);
    return !reason;
}

bool InflateIfFlat(QelBoundingBox9* box, int flatAxes, const char* name) {
    if (CountFlatAxes(*box) < flatAxes) return true;
    if (const auto grown = WithoutFlatAxes(*box)) {
        *box = *grown;
        return true;
    }
    QelLogPrint("ERROR: %s is busted!..\n", name);
    return false;
}

} // namespace

QelFramePlan QelPlanFrame(const QelBoundRecord& bound, const QelGLReadiness& gl) {
    QelLogPrint("Analyzing render settings... \n");
    const RenderRecord& record = *bound.record;
    const QelRenderState& state = *bound.state;
    const bool widgetOnly = record.overlayState.currentWidgetRenderSettings.drawAxisWidgetOnly;
    if (!widgetOnly && !bound.scene) QelRefuse("There is no scene");

    QelFramePlan plan;
    const bool hasLens = HasLens(state.currentRenderSettings, record.drawBuffer);
    plan.viewCount = CountViews(state, record.drawBuffer, hasLens);
    if (hasLens)
        plan.lens =
            PlanLens(state.currentRenderSettings, record.drawBuffer.tileRect, plan.viewCount);
    if (state.useRaytracer || state.skipGL || !gl.usable) return plan;
    const uint32_t projection = state.currentRenderSettings.projection;
    if (!widgetOnly && projection == QEL_PROJECT_SCREEN && !bound.scene->meshList)
        QelRefuse("The scene has no meshes");

    plan.overlayToScreen = record.overlayState.onScreenOverlay;
    plan.needsGL = true;
    if (widgetOnly) return plan;
    const QelNeededRenderers needed = FindNeededRenderers(bound, gl);
    plan.isMixed = needed.Both();
    // A stroke goes into the texture without OpenGL, whose caches would ask the host for images
    // while its paint buffer holds the stroke.
    const bool paints = projection == QEL_PROJECT_REVERSE_TEXTURE;
    const bool toScreen = !record.drawBuffer.pixels; // only OpenGL can draw on the screen
    plan.needsGL = (needed.gl || toScreen) && !paints;
    return plan;
}

uint32_t QelPlanPostProcessing(const QelBoundRecord& bound, const QelFramePlan& plan,
                               bool hasGlass) {
    const RenderRecord& record = *bound.record;
    const QelRenderState& state = *bound.state;
    const QelRenderSettings& current = state.currentRenderSettings;
    const bool onScreen = !record.drawBuffer.pixels;
    const auto flag = [](uint32_t bit, bool isSet) { return isSet ? bit : 0; };
    if (current.projection != QEL_PROJECT_SCREEN) return flag(kQelPostProcessInvertAlpha, onScreen);
    if (record.overlayState.printVolumeView) return 0;

    if (!onScreen && ShowsTransparency(bound, hasGlass))
        QelLogPrint("TRANSPARENCY: Transparency has been detected. Alpha inversion is required.\n");
    // Inverted, the background would read as face 0. A volume comes into the frame as the host gets
    // it: with its full colour, and its opacity.
    const bool isExact = QelShowsExactColors(current) || QelShowsVolume(bound);
    const bool isSoft = !isExact && HasSoftPixels(bound, plan, hasGlass);
    // The plane and glass boxes have their share of the picture, not their full colour.
    const bool isShare = !isExact && ((state.clipPlane.enabled && state.clipPlane.drawPlane) ||
                                      QelDrawsFacesIn(current, k3DStyleBoundingBox));
    return flag(kQelPostProcessInvertAlpha, onScreen || isSoft) |
           flag(kQelPostProcessDivideByAlpha, isSoft || isShare);
}

bool QelGoesToScreen(const RenderRecord& record) {
    const QelRenderSettings& settings = record.renderState.currentRenderSettings;
    const QelOverlayState& overlay = record.overlayState;
    const bool showsScene = settings.projection == QEL_PROJECT_SCREEN && !overlay.overlayPass &&
                            !overlay.currentWidgetRenderSettings.drawAxisWidgetOnly;
    return !record.drawBuffer.pixels && (showsScene || settings.face_style != k3DStyleFaceIDs) &&
           settings.projection != QEL_PROJECT_REVERSE_TEXTURE; // a stroke goes into the texture
}

QelImageSize QelGetOffscreenSize(const QelFramePlan& plan, const QelDrawBuffer& buffer) {
    const int padding = plan.lens ? plan.lens->leftPadding + plan.lens->rightPadding : 0;
    return {HeightOf(buffer.tileRect), WidthOf(buffer.tileRect) + padding};
}

bool QelFitsOffscreenBuffer(const QelFramePlan& plan, const QelDrawBuffer& buffer) {
    if (!plan.needsGL || !buffer.pixels) return true;
    const auto [height, width] = QelGetOffscreenSize(plan, buffer);
    return std::max(width, height) <= kQelOffscreenBufferSize;
}

void QelCheckDrawBuffer(const QelDrawBuffer& buffer) {
    QelLogDrawBuffer("", buffer);
    constexpr int64_t kWidest = INT32_MAX / (4 * sizeof(float)); // rows are counted in 32 bits
    const struct {
        int64_t size;
        const char* logLine;
        const char* message;
    } checks[] = {
        {int64_t{buffer.tileRect.right} - buffer.tileRect.left,
         "ERROR: Buffer Width %d is INVALID!\n", "ERROR: Draw Buffer Width is INVALID"},
        {int64_t{buffer.tileRect.bottom} - buffer.tileRect.top,
         "ERROR: Buffer Height %d is INVALID!\n", "ERROR: Draw Buffer Height is INVALID"},
        {buffer.sceneSize.width, "ERROR: Scene Size Width %d is INVALID!\n",
         "ERROR: Draw Buffer Scene Width is INVALID"},
        {buffer.sceneSize.height, "ERROR: Scene Size Height %d is INVALID!\n",
         "ERROR: Draw Buffer Scene Height is INVALID"},
    };
    for (const auto& check : checks) {
        if (QEL_ASSERT(check.size >= 1 && check.size <= kWidest, check.message)) continue;
        QelLogPrint(check.logLine, static_cast<int>(check.size));
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    }
    if (!QEL_ASSERT(IsWithinReach(buffer.tileRect), "The tile lies too far out"))
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
}

bool QelCanRender(const QelBoundRecord& bound, const QelGLReadiness& gl) {
    if (bound.record->overlayState.currentWidgetRenderSettings.drawAxisWidgetOnly &&
        !CanRenderAxisWidget(bound, gl))
        return false;
    const QelMesh* first = bound.scene ? bound.scene->meshList : nullptr;
    const bool nothingButGround = first && !first->next && first->meshKind == kQelMeshGroundPlane;
    if (!first || nothingButGround) return true;
    // Not measured yet: the scene as it is now is the one that was first loaded.
    QelBoundingBox9& initial = bound.state->initialBoundingBox;
    if (CountFlatAxes(initial) == 3) initial = bound.scene->globalBoundingBox;
    return InflateIfFlat(&bound.scene->globalBoundingBox, 2, "fScene->globalBoundingBox") &&
           InflateIfFlat(&bound.state->initialBoundingBox, 2,
                         "fRenderRecordPtr->initialBoundingBox");
}

int QelGetLenticularViewCount(const QelRenderState& state) {
    constexpr float kFewest = 2, kMost = 1024; // as many as there are backgrounds
    const QelRenderSettings& settings = state.currentRenderSettings;
    if (settings.stereoType == k3DStereoAlioscopy) return kAlioscopyViews;
    const float views = state.resolution / settings.linesPerInch;
    return static_cast<int>(std::isfinite(views) ? std::clamp(views, kFewest, kMost) : kFewest);
}
