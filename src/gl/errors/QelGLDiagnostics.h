// Logs OpenGL's errors and state. A context must be current.
#pragma once

#include <source_location>

// Set when OpenGL couldn't be initialised. Checks then ignore its errors, which would mean nothing.
extern bool QelGLInitFailed;

// What the driver's documentation calls an error.
const char* QelGLErrorText(unsigned error);

// To be called after OpenGL calls. Logs the oldest pending error with the caller's place and goes
// on; errors behind it show up at the next checkpoint.
void QelGLErrorCheckpoint(std::source_location where = std::source_location::current());

// Logs one of OpenGL's own matrices, such as GL_MODELVIEW_MATRIX.
void QelLogGLMatrix(unsigned name); // for clients
