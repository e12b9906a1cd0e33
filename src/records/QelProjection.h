// The target that a render projects onto: the screen, or the texture that is being painted.
#pragma once

#include <cstdint>

enum QelProjection : uint16_t {
    QEL_PROJECT_SCREEN = 0,
    QEL_PROJECT_UV = 1,              // the scene, unrolled into texture space; not in lit styles
    QEL_PROJECT_REVERSE_TEXTURE = 2, // paintBuffer, carried back from the view into the texture
};
