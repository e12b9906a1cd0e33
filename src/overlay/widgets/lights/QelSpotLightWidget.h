// A selected spot light: two cones, for the falloff and the hotspot inside it. Each shows the two
// sides that the viewer sees as its outline, with a handle at the end, and circles where the light
// begins to fade and where it ends.
#pragma once

#include "overlay/controls/QelControlShapes.h"
#include "overlay/styles/QelControlStyles.h"

class QelSpotLightWidget {
public:
    // Without attenuation the cones reach as far as `reach`. `index` counts the selected lights.
    QelSpotLightWidget(const QelControlFrame& frame, const QelLight& light,
                       const QelSpotLightColorTable& colors, float reach, uint32_t index = 0);

    void Draw() const;
    void DrawHidden(const float4& factor) const {
        fShapes.DrawHiddenLines(fFrame.Pixels(2.5f), float4(factor.w));
    }

private:
    struct Cone;
    struct Coil {
        float distance;
        float4 color, line;
        bool filled;
    };

    std::vector<Coil> MakeCoils(float reach) const;
    void AddCone(const Cone& cone, const std::vector<Coil>& coils);
    void AddSide(const Cone& cone, const float4& rimPoint, uint32_t part, uint32_t handle);
    float4 DragPlane(const float4& rimPoint) const;
    void RegisterCoil(uint32_t id, uint32_t part, float distance) const;

    const QelControlFrame& fFrame;
    const QelLight& fLight;
    const QelSpotLightColorTable& fColors;
    const QelControlParts fParts;
    QelControlShapes fShapes, fHandles;
    float fLength = 0; // of the cones
};

// The small cone that stands for a spot light that isn't selected.
class QelSmallSpotLight {
public:
    QelSmallSpotLight(const QelControlFrame& frame, const QelLight& light,
                      const QelSpotLightColorTable& colors);
    void Draw() const { fShapes.DrawLines(fFrame.Pixels(1.5f)); }
    void DrawHidden(const float4& factor) const {
        fShapes.DrawHiddenLines(fFrame.Pixels(1.5f), factor);
    }

private:
    const QelControlFrame& fFrame;
    QelControlShapes fShapes;
};
