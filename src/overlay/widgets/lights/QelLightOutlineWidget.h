// Outlines the part of a plane that a selected light reaches, with handles to change it: the
// ellipse of a spot light's cone, or the circles of a point light's range.
#pragma once

#include "overlay/controls/QelControlShapes.h"
#include "overlay/styles/QelControlStyles.h"

// The plane of a layer that the lighting-effects filter works on.
struct QelLightingPlane {
    float4 plane;
    float4 reference; // where the axes of a round outline lie
};

class QelLightOutlineWidget {
public:
    // `index` counts the selected lights.
    QelLightOutlineWidget(const QelControlFrame& frame, const QelLight& light,
                          const QelLightingPlane& plane, const QelControlStyles& styles,
                          uint32_t index);

    void Draw() const;

    // The middle of what is lit; none when the light misses the plane.
    const std::optional<float4>& Middle() const { return fMiddle; }

private:
    struct Handle {
        uint32_t part;
        uint32_t id;
        float4 color;
    };

    void AddSpotLight(const QelLight& light, const float4& reference,
                      const QelSpotLightColorTable& colors);
    void AddPointLight(const QelLight& light, const QelPointLightColorTable& colors);
    void AddCentre(const Handle& handle);
    void AddKnobs(const Handle& handle, const std::array<float4, 2>& ends);
    void Register(const Handle& handle) const;

    const QelControlFrame& fFrame;
    const QelControlParts fParts;
    const float4 fPlane;
    QelControlShapes fShapes;
    QelControlShapes fHandles; // lie over the rest
    std::optional<float4> fMiddle;
};
