#pragma once

#include <algorithm>
#include <cstdint>

namespace ZYN {

// How the views of a lenticular image share the frame's columns: alternating behind each lens, or
// in separate bands.
struct ViewColumns {
    int32_t mnFrameWidth = 0;
    int32_t mnViews = 1;
    bool mbSideBySide = false;

    // The first column of a view's band.
    int32_t bandStart(int32_t view) const {
        return static_cast<int32_t>(int64_t(mnFrameWidth) * view / mnViews);
    }

    // The first column behind the same lens.
    int32_t lensStart(int32_t column) const {
        if (mnViews == 1) return column; // every sample asks, and a division takes long
        return column - (column % mnViews + mnViews) % mnViews;
    }

    bool contains(int32_t column, int32_t view) const {
        if (!mbSideBySide) return column - lensStart(column) == view;
        return column >= bandStart(view) && column < bandStart(view + 1);
    }
};

} // namespace ZYN
