// A stage that is drawn to the host's screen, or into memory beside it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "tests/engine/EngineStage.h"

constexpr int kWidth = 96, kHeight = 64;

class ScreenStage : public EngineStage {
public:
    explicit ScreenStage(int8_t hostGLState = 1) {
        DrawWithGL();
        RenderState().hostGLState = hostGLState;
        RenderState().screenBufferWidth = kWidth;
        RenderState().screenBufferHeight = kHeight;
        RenderState().viewRect = {0, 0, kHeight, kWidth};
        RenderState().clearColorWithDepth = 1;
    }
    void DrawToScreen(bool toScreen) {
        record->drawBuffer.pixels = toScreen ? nullptr : pixels.data();
    }
    std::vector<uint8_t> Picture() {
        std::ranges::fill(pixels, uint8_t{1});
        EXPECT_EQ(Render(), QEL_ERROR_NONE);
        return pixels;
    }
};
