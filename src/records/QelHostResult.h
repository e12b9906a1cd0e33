// What the result word of PluginMain tells the host.
#pragma once

#include <cstdint>

enum QelHostResult : int16_t {
    kResultNoError = 0,
    // Anything that has no value of its own, a refused or cancelled render too.
    kResultFailure = -50,
    kResultOutOfMemory = -108,
    kResultBadSceneData = -30501,
    kResultDialogInitFailed = -30900, // about box: the host's dialog library didn't start
};
