// An icon at the border of the view for each light that can't be seen, in the light's direction.
// Icons keep apart from each other.
#pragma once

#include <vector>

#include "overlay/controls/QelControlShapes.h"
#include "overlay/styles/QelControlStyles.h"

// One object for all lights of a frame.
class QelLightIcons {
public:
    QelLightIcons(const QelControlFrame& frame, const InfiniteLightWidgetColorScheme& colors);

    // Spot and point lights inside the view get none, and neither do image-based lights.
    void Draw(const QelLight& light, bool highlighted);

private:
    std::optional<QelVector2> DirectionTo(const QelLight& light) const;
    float4 FindPlace(QelVector2 direction);
    bool IsFree(const QelVector2& pixel) const;
    void AddOutline(QelControlShapes& shapes, const float4& place, const float4& icon) const;

    const QelControlFrame& fFrame;
    const InfiniteLightWidgetColorScheme& fColors;
    const QelControlParts fParts;
    const float fSize;   // screen pixels
    const float fMargin; // from the border to the middle of an icon
    std::vector<QelVector2> fPlaces;
    bool fFull = false; // the border
    uint32_t fCount = 0;
};
