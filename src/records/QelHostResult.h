// What the result word of PluginMain tells the host.
#pragma once

#include <cstdint>

enum QelHostResult : int16_t {
    kResultNoError = 0,
    // Any failure without a value of its own, as well as refused and cancelled renders.
    kResultFailure = -50,
    kResultOutOfMemory = -108,
    kResultBadSceneData = -30501,
    kResultDialogInitFailed = -30900, // about box: the host's dialog library didn't start
};
