#pragma once

// Where the picture is after a step.
enum class QelPicturePlace {
    kNowhere,     // there was nothing to draw
    kFramebuffer, // where OpenGL draws
    kMemory,      // in the buffer that the step was given
};
