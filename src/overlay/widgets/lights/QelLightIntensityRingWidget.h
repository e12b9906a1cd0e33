// A ring that shows the intensity of a light. It fills clockwise from the top, or counter-clockwise
// for a light that darkens. A drag round the ring changes the intensity.
#pragma once

#include "overlay/controls/QelPanel.h"
#include "overlay/styles/QelControlStyles.h"

class QelLightIntensityRingWidget {
public:
    // `angle` in degrees; a half turn is full intensity. `index` counts the selected lights.
    QelLightIntensityRingWidget(const QelControlFrame& frame, const float4& anchor, float angle,
                                const LightIntensityRingStyleSheet& style, uint32_t index);

    void Draw() const { fPanel.Draw(fFrame.Pixels(1.25f)); }

private:
    const QelControlFrame& fFrame;
    QelPanel fPanel;
};
