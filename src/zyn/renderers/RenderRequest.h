#pragma once

#include "zyn/math/IRect2D.h"

namespace ZYN {

class IProgressCallback;
class Scene;

// A checked request for a render.
struct RenderRequest {
    Scene* mpScene;
    IRect2D mTarget; // in the framebuffer
    int32_t mnFrameX, mnFrameY;
    int32_t mnFrameWidth, mnFrameHeight;
    IProgressCallback* mpProgress; // or null
    const IRect2D* mpRegion;       // or null
    const IRect2D* mpRegion2;
};

} // namespace ZYN
