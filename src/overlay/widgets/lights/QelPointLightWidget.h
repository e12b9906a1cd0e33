// A point light: a small sphere of three circles. A selected light also shows the spheres where it
// begins to fade and where it ends.
#pragma once

#include "overlay/controls/QelControlShapes.h"
#include "overlay/styles/QelControlStyles.h"

class QelPointLightWidget {
public:
    // `index` counts the selected lights.
    QelPointLightWidget(const QelControlFrame& frame, const QelLight& light,
                        const QelPointLightColorTable& colors, bool selected, uint32_t index = 0);

    void Draw() const;
    void DrawHidden(const float4& factor) const {
        fShapes.DrawHiddenLines(fFrame.Pixels(2), float4(factor.w));
    }

private:
    void AddFadingSpheres(const QelLight& light, const QelPointLightColorTable& colors,
                          const QelControlParts& parts);
    void AddSmallSphere(const QelLight& light, const QelPointLightColorTable& colors);

    const QelControlFrame& fFrame;
    QelControlShapes fShapes;
};
