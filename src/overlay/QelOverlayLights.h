// The lights of the scene as controls: small ones for all lights in view, large ones for those that
// are selected, and icons at the border for the rest.
#pragma once

#include <vector>

#include "overlay/controls/QelControlFrame.h"
#include "overlay/styles/QelControlStyles.h"
#include "overlay/widgets/axis/QelAxisWidget.h"

class QelLightOutlineWidget;
struct QelDisplayList;
struct QelRenderState;

struct QelOverlayLight {
    QelLight light; // with the transform of its node
    bool selected;
    bool hovered;
};

// In the order in which the host counts them.
std::vector<QelOverlayLight> QelFindOverlayLights(const QelDisplayList& displayList,
                                                  const QelOverlayState& overlay);

// Whether the image-based light is the only one selected. The view then shows its surroundings.
bool QelOnlyImageBasedLightSelected(const std::vector<QelOverlayLight>& lights);

class QelOverlayLights {
public:
    // `reach` tells how far to draw a light that never fades out, `environment` is the texture of
    // the image-based light. All references must outlive the object.
    QelOverlayLights(const QelControlFrame& frame, const QelControlStyles& styles,
                     const std::vector<QelOverlayLight>& lights, float reach, uint32_t environment,
                     const QelRenderState& state)
        : fFrame(frame),
          fStyles(styles),
          fLights(lights),
          fReach(reach),
          fEnvironment(environment),
          fState(state) {}

    void DrawUnselected() const;
    // Returns where the handles of the last one lie.
    std::optional<QelAxisReport> DrawSelected() const;
    void DrawIcons() const;

private:
    void DrawUnselectedPoint(const QelLight& light) const;
    void DrawModels() const;
    std::optional<QelAxisReport> DrawAxes(const QelLight& light) const;
    QelLightOutlineWidget OutlineOf(const QelLight& light, uint32_t index) const;
    void DrawOutline(const QelLight& light, uint32_t index) const;

    // Draws the control, and faintly the parts of it that the scene hides.
    template <typename Widget>
    void DrawThrough(const Widget& widget) const;

    const QelControlFrame& fFrame;
    const QelControlStyles& fStyles;
    const std::vector<QelOverlayLight>& fLights;
    const float fReach;
    const uint32_t fEnvironment;
    const QelRenderState& fState;
};
