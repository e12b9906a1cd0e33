// A point light: a small sphere of three circles, and for a selected light the spheres in which it
// fades.
#pragma once

#include "overlay/controls/QelControlShapes.h"
#include "overlay/styles/QelControlStyles.h"

class QelPointLightWidget {
public:
    // `index` counts the selected lights.
    QelPointLightWidget(const QelControlFrame& frame, const QelLight& light,
                        const QelPointLightColorTable& colors, bool selected, uint32_t index = 0);

    void Draw() const;
    void DrawHidden(float opacity) const { fShapes.DrawHiddenLines(fFrame.Pixels(2), opacity); }

private:
    void AddFadingSpheres(const QelLight& light, const QelPointLightColorTable& colors,
                          const QelControlParts& parts);
    void AddSmallSphere(const QelLight& light, const QelPointLightColorTable& colors);

    const QelControlFrame& fFrame;
    QelControlShapes fShapes;
};
