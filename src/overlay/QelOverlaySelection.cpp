/*
 * Draws the cages round selected meshes with their handles or panel, the coloured band round the
 * view, and the crosshair. Without a box from the host, each selected mesh that can be moved gets
 * an active cage; with one, those meshes get inactive cages and the box gets the active one.
 * CageDrawing carries the axis report from cage to cage until QelDrawSelection returns it. The
 * band and the crosshair depend on their own switches, not on the selection.
 */
#include "overlay/QelOverlaySelection.h"

#include <GL/gl.h>

#include <algorithm>
#include <span>

#include "base/QelAssert.h"
#include "gl/context/QelGLGuards.h"
#include "math/QelVector.h"
#include "overlay/widgets/meshes/QelDrevaneControlWidget.h"
#include "overlay/widgets/meshes/QelMeshCageWidget.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/controls/QelPathOverlay.h"

namespace {

// The count is tested before the pointer, so an empty selection may come with a null array without
// tripping the assertion.
std::span<QelDLNode* const> SelectedNodes(const QelOverlayState& overlay) {
    if (!overlay.drawSelection || overlay.selectedNodeCount < 1 ||
        !QEL_ASSERT(overlay.selectedNodes, "Invalid Selected Nodes array in overlay rendering!"))
        return {};
    return {overlay.selectedNodes, size_t(overlay.selectedNodeCount)};
}

// Whether the node is a mesh that can be moved.
bool HasCage(const QelDLNode* node) {
    return node && node->nodetype == QelDLGeometryNode && node->mesh &&
           node->mesh->meshKind != kQelMeshGroundPlane;
}

// The middle of where the extruded paths have their controls.
std::optional<float4> PathAnchor(const QelOverlayState& overlay) {
    // Each point adds 1 to w, so w counts them: controls at x = 2 and x = 6 sum to x = 8, w = 2,
    // and the division gives x = 4, w = 1. Null entries don't count.
    float4 sum(0.0f);
    for (int32_t i = 0; overlay.pathOverlays && i < overlay.pathOverlayCount; ++i)
        if (const QelPathOverlay* object = overlay.pathOverlays[i])
            sum += ToPoint(TransformPoint(object->matrix, TranslationOf(object->controlMatrix)));
    if (!(sum.w > 0)) return std::nullopt;
    return sum / float4(sum.w);
}

class CageDrawing {
public:
    CageDrawing(const QelControlFrame& frame, const QelControlStyles& styles)
        : fFrame(frame), fStyles(styles) {}

    void DrawActive(const QelBoundingBox9& box, const QelSSEMatrix& matrix) {
        const bool flat = fFrame.overlay.drevaneCageMode;
        const QelMeshCageWidget cage(fFrame, box, matrix, fStyles.meshCage,
                                     flat ? QelCageKind::kFlat : QelCageKind::kFull);
        cage.Draw();
        const QelDrevaneControlState* panel = fFrame.overlay.drevaneControlState;
        // The panel replaces the axis widget, so this cage adds no report, and one from an earlier
        // cage stays.
        if (panel && panel->mode) return DrawPanel(*panel, cage.Frame().columns[3]);
        const QelAxisWidget axes(fFrame, cage.Frame(), fStyles.axisWidget,
                                 {.lit = cage.LitHandles()});
        axes.Draw();
        // An empty report doesn't erase the one before: among several active cages the last that
        // has a report counts.
        if (const auto report = axes.Report()) fReport = report;
    }

    void DrawInactive(const QelBoundingBox9& box, const QelSSEMatrix& matrix) {
        // Inactive cages stay out of hit tests, so they can neither be grabbed nor cover the key
        // of a handle.
        if (fFrame.IsHitTest()) return;
        QelMeshCageWidget(fFrame, box, matrix, fStyles.meshCage, QelCageKind::kInactive).Draw();
    }

    const std::optional<QelAxisReport>& Report() const { return fReport; }

private:
    // Where the extrusion begins, as far as that can be seen.
    void DrawPanel(const QelDrevaneControlState& panel, const float4& middle) {
        const float size = fFrame.Pixels(fStyles.drevane.size);
        // Without a path the panel goes to the middle of the cage. A style size of 100 at device
        // scale 2 makes 200 screen pixels, and the clamp gets half of that, 100.
        const float4 anchor =
            ClampAnchorToScreen(fFrame.view, PathAnchor(fFrame.overlay).value_or(middle), size / 2);
        QelDrevaneControlWidget(fFrame, anchor, panel, fStyles.drevane).Draw();
    }

    const QelControlFrame& fFrame;
    const QelControlStyles& fStyles;
    std::optional<QelAxisReport> fReport;
};

} // namespace

std::optional<QelAxisReport> QelDrawSelection(const QelControlFrame& frame,
                                              const QelControlStyles& styles) {
    const QelOverlayState& overlay = frame.overlay;
    // Both pointers are needed: with just one, the nodes get active cages as if no box were given.
    const bool boxGiven = overlay.cageBox && overlay.cageMatrix;
    const std::span<QelDLNode* const> selected = SelectedNodes(overlay);
    CageDrawing cages(frame, styles);
    for (const QelDLNode* node : selected) {
        if (!HasCage(node)) continue;
        const QelBoundingBox9& box = node->mesh->untransformedBBox;
        if (boxGiven)
            cages.DrawInactive(box, node->matrix);
        else
            cages.DrawActive(box, node->matrix);
    }
    // A box from the host rules out a cage for the hovered mesh. Without one, a mesh that is also
    // selected is skipped, since it already has its active cage.
    const QelDLNode* hovered = overlay.hoveredNode;
    if (boxGiven) {
        if (overlay.drawSelection) cages.DrawActive(*overlay.cageBox, *overlay.cageMatrix);
    } else if (HasCage(hovered) && std::ranges::find(selected, hovered) == selected.end()) {
        cages.DrawInactive(hovered->mesh->untransformedBBox, hovered->matrix);
    }
    return cages.Report();
}

void QelDrawHighlightBoundary(const QelControlFrame& frame) {
    if (!frame.overlay.drawHighlightBoundary) return;
    const float width = frame.screen.width, height = frame.screen.height;
    const QelGLMatrixGuard matrices;
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_CURRENT_BIT);
    glDisable(GL_DEPTH_TEST);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    // One unit becomes one screen pixel, counted from the bottom left, so the bands can be given
    // in pixels.
    glOrtho(0, width, 0, height, -1, 1);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();

    const auto drawBand = [&](float t) {
        // The four rectangles touch but don't overlap, so a translucent colour isn't blended twice
        // in the corners. For a view of 100 by 80 and t = 5, the sides cover the full height and
        // the other two run from x = 5 to 95.
        glRectf(0, 0, t, height);
        glRectf(width - t, 0, width, height);
        glRectf(t, 0, width - t, t);
        glRectf(t, height - t, width - t, height);
    };
    // The wider one leaves a thin line inside.
    const auto band = static_cast<float>(frame.overlay.highlightBoundaryWidth);
    const QelVector3& line = frame.overlay.currentWidgetRenderSettings.overlayLineColor;
    const QelVector4& color = frame.overlay.highlightBoundaryColor;
    glColor3fv(&line.x);
    // With a band of 5, this covers 6 pixels from each edge and the second call 5, so one pixel of
    // the line colour remains.
    drawBand(band + 1);
    glColor4fv(&color.x);
    drawBand(band);
}

void QelDrawCrosshair(const QelControlFrame& frame) {
    constexpr float kSize = 64, kGap = 0.2f;
    const QelVector3& point = frame.overlay.crosshairPosition;
    const auto m =
        QelGetConstantScreenSizeTransform(frame.screen, ToPoint(point), frame.Pixels(kSize));
    if (!frame.overlay.drawCrosshair || !m) return;

    // Four arms in white, each on a wider dark one.
    for (const auto& [width, color] :
         {std::pair(4.0f, float4(0, 0, 0, 1)), {2.0f, float4(1, 1, 1, 1)}}) {
        // Each width needs shapes of its own, because the width applies to a whole draw call. The
        // dark arms come first, or they would cover the white ones.
        QelControlShapes arms(frame);
        for (const float side : {-1.0f, 1.0f}) {
            // The square from -1 to 1 is 64 design pixels wide, so each arm runs from 32 to 6.4
            // pixels from the point, which itself stays visible.
            arms.lines.AddLine(*m * float4(side, 0, 0, 1), *m * float4(side * kGap, 0, 0, 1),
                               color);
            arms.lines.AddLine(*m * float4(0, side, 0, 1), *m * float4(0, side * kGap, 0, 1),
                               color);
        }
        arms.DrawLines(frame.Pixels(width));
    }
}
