// What the result word of PluginMain tells the host. The log tells more: while a file named
// save_qel_log.txt lies beside the host program, each new engine writes one to the Documents
// folder.
#pragma once

#include <cstdint>

enum QelHostResult : int16_t {
    kResultNoError = 0,
    // Any failure without a value of its own, as well as refused renders. A cancelled one is none.
    kResultFailure = -50,
    // Or something else is missing that the picture needs: a scene, its meshes, the display list
    // that the ray tracer reads, or OpenGL after a failure.
    kResultOutOfMemory = -108,
    kResultBadSceneData = -30501,
    kResultDialogInitFailed = -30900, // about box: the host's dialog library didn't start
};
