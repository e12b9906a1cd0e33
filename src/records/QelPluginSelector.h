// The jobs that the host can ask PluginMain for. Any other value does nothing and returns "no
// error".
#pragma once

#include <cstdint>

enum QelPluginSelector : int16_t {
    kSelectorAbout = 0,
    kSelectorPrepareRenderer = 100, // create and initialise the engine
    kSelectorRender = 101,          // one frame or tile into `drawBuffer`
    kSelectorDestroyEngine = 102,
    kSelectorRenderStateChanged = 106,
    kSelectorPrepareScene = 107, // after the scene changed
    kSelectorUpdateTexture = 114,
    kSelectorReleaseResources = 116, // free GPU memory, keep the engine
    kSelectorRebindRecord = 118,
    kSelectorBeginRender = 119,
    kSelectorEndRender = 120, // reads the image back
    kSelectorSetStatusFlag = 122,
    kSelectorStampVersion = 123, // comes first: opens the record for the others
};
