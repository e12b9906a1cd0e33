// Which view each pixel of a picture for a screen with several views shows. Views are numbered from
// the rightmost; x counts from the image's left edge, y from the top of the render area.
#pragma once

#include <algorithm>

#include "scene/frame/QelViewNumber.h"

// Even rows are the left eye's.
constexpr int QelGetViewOfRow(int y) { return y % 2 == 0; }

// An Alioscopy screen sends neighbouring colours in eight directions. `color` counts from red:
// under a lens the leftmost colour is seen from the right.
constexpr int QelGetViewOfColor(int x, int y, int color) {
    const int slant = 3 * (x % kAlioscopyViews) - y % kAlioscopyViews + color;
    return (slant % kAlioscopyViews + kAlioscopyViews) % kAlioscopyViews;
}

// The opacity of a pixel whose colours come from three views, of which each has an opacity of its
// own. Their mean, as soft shadows need it, but enough for the brightest of the colours, which are
// multiplied by the opacities. What only one view shows is a little clear, since the other colours
// are the background's.
constexpr float QelMixOpacities(float sum, float brightest) {
    return std::min(0.75f * sum, std::max(sum / 3, brightest));
}
