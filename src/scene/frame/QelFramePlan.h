// How a frame will be made. The engine decides it twice: before the scene is prepared for OpenGL,
// and after that, when it is known what is see-through.
#pragma once

#include <cstdint>
#include <optional>

// A picture with several views of the scene, either for a lenticular sheet or side by side.
struct QelLenticularSettings {
    int viewCount = 2;

    // Extra columns beside the tile, so that it starts and ends with whole groups of views.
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
