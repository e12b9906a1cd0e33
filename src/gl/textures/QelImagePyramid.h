// An environment, more and more blurred: what rough surfaces mirror. The levels are the slices of a
// 3D texture of 16.
#pragma once

#include <cstdint>

struct QelTextureRequest;

// The host scales the image down for each level. `request` names the image. kQelGLNoObject when the
// host can't deliver; throws ExceptionOGL when the card has no room.
uint32_t QelMakeImagePyramid(QelTextureRequest request);
