#include "overlay/QelOverlayLights.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/QelVector.h"
#include "overlay/controls/QelAngleRange.h"
#include "overlay/controls/QelAxisHandles.h"
#include "overlay/widgets/lights/QelLightIcons.h"
#include "overlay/widgets/lights/QelLightIntensityRingWidget.h"
#include "overlay/widgets/lights/QelLightModelWidget.h"
#include "overlay/widgets/lights/QelLightOutlineWidget.h"
#include "overlay/widgets/lights/QelPointLightWidget.h"
#include "overlay/widgets/lights/QelSpotLightWidget.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLWalk.h"

namespace {

bool IsSelected(const QelLight& light, const QelOverlayState& overlay) {
    if (!overlay.selectedLightIDs || overlay.selectedLightCount < 1) return false;
    const std::span ids(overlay.selectedLightIDs, size_t(overlay.selectedLightCount));
    return std::ranges::any_of(ids, [&light](const char* id) {
        return id && !std::strncmp(id, light.id, sizeof light.id);
    });
}

bool IsFinite(const QelMatrix& m) {
    return std::ranges::all_of(m.m, [](float value) { return std::isfinite(value); });
}

bool IsKnownType(const QelLight& light) {
    return light.type == kQelLightSpot || light.type == kQelLightPoint ||
           light.type == kQelLightInfinite || light.type == kQelLightImageBased;
}

} // namespace

std::vector<QelOverlayLight> QelFindOverlayLights(const QelDisplayList& displayList,
                                                  const QelOverlayState& overlay) {
    std::vector<QelOverlayLight> lights;
    int32_t index = -1;
    for (const QelDLNode* node : QelDLWalk(displayList.rootNode)) {
        if (node->nodetype != QelDLLightNode || !node->light) continue;
        ++index;
        if (!QEL_ASSERT(IsFinite(node->matrix), "Bad float value in a display list matrix!") ||
            !QEL_ASSERT(IsKnownType(*node->light),
                        "OVERLAY ERROR: Bad Light Type (Bad display list?)\n"))
            continue;
        QelOverlayLight& found = lights.emplace_back(*node->light, false, false);
        found.light.transform = node->matrix;
        found.selected = IsSelected(found.light, overlay);
        found.hovered = index == overlay.hoveredLightIndex;
    }
    return lights;
}

bool QelOnlyImageBasedLightSelected(const std::vector<QelOverlayLight>& lights) {
    const auto selected = std::ranges::find_if(lights, &QelOverlayLight::selected);
    return selected != lights.end() && selected->light.type == kQelLightImageBased &&
           std::ranges::count_if(lights, &QelOverlayLight::selected) == 1;
}

template <typename Widget>
void QelOverlayLights::DrawThrough(const Widget& widget) const {
    widget.Draw();
    if (!fState.lightingEffectsMode) widget.DrawHidden(fStyles.groundPlane.hiddenLinesFactor);
}

void QelOverlayLights::DrawUnselected() const {
    for (const auto& [light, selected, hovered] : fLights) {
        if (selected && (fFrame.overlay.drawSelection || fFrame.IsHitTest())) continue;
        if (std::ranges::equal(light.transform.m, kQelIdentity.m))
            QelLogPrint("WARNING! OVERLAY: Light DL node matrix is IDENTITY. \n");
        if (light.type == kQelLightSpot)
            DrawThrough(QelSmallSpotLight(fFrame, light, fStyles.spotLight));
        if (light.type == kQelLightPoint) DrawUnselectedPoint(light);
    }
}

// While the lighting-effects filter runs, a light is where it lights the layer.
void QelOverlayLights::DrawUnselectedPoint(const QelLight& light) const {
    QelLight shown = light;
    if (fState.lightingEffectsMode) {
        const std::optional<float4> middle = OutlineOf(light, 0).Middle();
        if (!middle) return;
        shown.transform = Translation(ToVector3(*middle));
    }
    DrawThrough(QelPointLightWidget(fFrame, shown, fStyles.pointLight, false));
}

std::optional<QelAxisReport> QelOverlayLights::DrawAxes(const QelLight& light) const {
    // A light has no size, and a point light no direction.
    uint32_t hidden = kQelScaleControls;
    if (light.type == kQelLightPoint) hidden |= kQelRotationControls;
    const QelAxisWidget axes(fFrame, WithoutScale(light.transform), fStyles.axisWidget,
                             {.hidden = hidden});
    axes.Draw();
    return axes.Report();
}

QelLightOutlineWidget QelOverlayLights::OutlineOf(const QelLight& light, uint32_t index) const {
    const QelVector4 &plane = fState.lightingEffectsPlane, &at = fState.lightingEffectsReference;
    return {fFrame,
            light,
            {float4(plane.x, plane.y, plane.z, plane.w), float4(at.x, at.y, at.z, at.w)},
            fStyles,
            index};
}

// On the plane of the layer, with a ring for the intensity while the lighting-effects filter runs.
void QelOverlayLights::DrawOutline(const QelLight& light, uint32_t index) const {
    constexpr float kFullIntensity = 4;
    const QelLightOutlineWidget outline = OutlineOf(light, index);
    outline.Draw();
    if (!fState.lightingEffectsMode) return;
    const float4 middleOfView = fFrame.screen.Unproject(float4(0, 0, 0, 1));
    QelLightIntensityRingWidget(fFrame, outline.Middle().value_or(middleOfView),
                                QelRangeToAngle(light.intensity, kFullIntensity),
                                fStyles.intensityRing, index)
        .Draw();
}

// They are as large as half of the view, and have to leave the handles of other lights visible.
void QelOverlayLights::DrawModels() const {
    for (const auto& [light, selected, hovered] : fLights) {
        const bool isSky = light.type == kQelLightImageBased && light.specularOn;
        if (selected && (light.type == kQelLightInfinite || isSky))
            QelLightModelWidget(fFrame, light, fEnvironment).Draw();
    }
}

std::optional<QelAxisReport> QelOverlayLights::DrawSelected() const {
    std::optional<QelAxisReport> report;
    if (!fFrame.overlay.drawSelection) return report;
    QelLogPrint("Rendering Selected Lights (total of %d)\n",
                int(std::ranges::count_if(fLights, &QelOverlayLight::selected)));
    DrawModels();
    uint32_t index = 0;
    for (const auto& [light, selected, hovered] : fLights) {
        if (!selected) continue;
        QelLogPrint("\tOVERLAY: Rendering light '%s'...\n", light.name);
        if (fState.lightingEffectsMode || fFrame.overlay.flatOutlines) DrawOutline(light, index);
        const bool hasPlace = light.type == kQelLightSpot || light.type == kQelLightPoint;
        if (hasPlace && !fState.lightingEffectsMode) {
            if (light.type == kQelLightSpot)
                DrawThrough(QelSpotLightWidget(fFrame, light, fStyles.spotLight, fReach, index));
            else
                DrawThrough(QelPointLightWidget(fFrame, light, fStyles.pointLight, true, index));
            report = DrawAxes(light);
        }
        ++index;
    }
    return report;
}

void QelOverlayLights::DrawIcons() const {
    QelLightIcons icons(fFrame, fStyles.infiniteLight);
    for (const auto& [light, selected, hovered] : fLights)
        icons.Draw(light, hovered || (selected && fFrame.overlay.drawSelection));
}
