#pragma once

#include <optional>

#include "zyn/math/IRect2D.h"

namespace ZYN {

class IProgressCallback;
class IScene;

// What to render, and where to put it. The scene alone is enough for a picture that fills the
// framebuffer. The client keeps the scene and the callback alive during the render.
struct RenderRequest {
    IScene* mpScene;

    // The part of the framebuffer that is rendered. It shows the part of a frame that starts at
    // (mnFrameX, mnFrameY). A width of 0 means that the framebuffer holds the whole frame.
    IRect2D mTarget = {};
    int32_t mnFrameX = 0, mnFrameY = 0;
    int32_t mnFrameWidth = 0, mnFrameHeight = 0;

    IProgressCallback* mpProgress = nullptr;

    // Both default to the whole frame: the part of it that the camera's image covers, and the part
    // whose pixels are wanted.
    std::optional<IRect2D> mImageRegion = {};
    std::optional<IRect2D> mWantedRegion = {};
};

} // namespace ZYN
