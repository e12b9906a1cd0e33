#pragma once

#include <cstdint>

// The result of an engine step. A step stops at the first error of the steps it calls; the
// plug-in's entry turns the last one into a host result.
enum QelErrorCode : int32_t {
    QEL_ERROR_NONE = 0,
    QEL_ERROR_INCONSISTENT_MESH = 1, // counts in the mesh data contradict each other
    QEL_ERROR_BAD_DATA = 2,          // invalid scene data
    QEL_ERROR_MEMORY = 3,            // memory or a required engine object cannot be obtained
    QEL_ERROR_RENDER_ABORTED = 4,    // work refused or cancelled
    QEL_ERROR_OPENGL = 6,            // a set-up, program or framebuffer of OpenGL failed
};
