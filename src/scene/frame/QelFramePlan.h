// How a frame will be made. The engine decides it before anything is drawn, and no step changes it.
#pragma once

#include <cstdint>
#include <optional>

// A picture that holds several views of the scene: a lenticular sheet, or views side by side.
struct QelLenticularSettings {
    int viewCount = 2;

    // Columns that are drawn beside the tile, so that it begins and ends with whole groups of
    // views.
    int leftPadding = 0;
    int rightPadding = 0;

    bool sideBySide = false; // otherwise interleaved, column by column
    bool reversed = false;   // the left eye's view stands on the right
    bool mirrorsEvenViews = false;
    bool alioscopy = false; // eight views, mixed by the colours of a pixel
};

struct QelFramePlan {
    uint32_t postProcessing = 0; // QelPostProcessing
    bool needsGL = false;
    bool overlayToScreen = false; // the controls are drawn straight over the host's window
    std::optional<QelLenticularSettings> lens;
};
