// How a frame will be made.
#pragma once

#include <optional>

// A picture with several views of the scene, either for a lenticular sheet or side by side.
struct QelLenticularSettings {
    // Extra columns beside the tile, so that it starts and ends with whole groups of views.
    int leftPadding = 0;
    int rightPadding = 0;

    bool sideBySide = false; // otherwise interleaved, column by column
    bool reversed = false;   // the left eye's view stands on the right
    bool mirrorsEvenViews = false;
};

struct QelFramePlan {
    bool needsGL = false;
    bool isMixed = false;         // the ray tracer draws some of the picture, and OpenGL the rest
    bool overlayToScreen = false; // the controls are drawn straight over the host's window
    int viewCount = 1;            // that a picture shows at once
    std::optional<QelLenticularSettings> lens;
};
