// To see what a pass has made, call one of these at the end of a frame. Both fill the viewport, and
// leave OpenGL as it was.
#pragma once

#include <cstdint>

// Opaque red when the name doesn't belong to a texture. Depths are grey, the nearest ones black.
void QelShowTexture(uint32_t texture);

// The colour of a view: black, blue, green, cyan, red, magenta, yellow and white. Others are black.
void QelDrawDebugQuad(int view); // for clients
