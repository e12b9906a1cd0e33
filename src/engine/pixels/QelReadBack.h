// Copies the picture that OpenGL has drawn into the host's memory.
#pragma once

#include <cstdint>

struct QelDrawBuffer;

// The tile that lies in the lower left corner of the bound framebuffer, its first row first. It
// arrives as blue, green, red and alpha in bytes, also in a buffer for floats. `postProcessing` is
// of QelPostProcessing. Throws ExceptionOGL.
void QelReadBackColors(QelDrawBuffer& buffer, uint32_t postProcessing);

// How near things are, white in front; transparent where there is nothing. A buffer for floats gets
// floats.
void QelReadBackDepth(QelDrawBuffer& buffer);
