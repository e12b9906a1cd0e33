// An environment at growing levels of blur, which rough surfaces reflect. The levels are the 16
// slices of a 3D texture.
#pragma once

#include <cstdint>

struct QelTextureRequest;

// The host scales the image down for each level. `request` names the image. kQelGLNoObject when the
// host can't deliver; throws ExceptionOGL when the card has no room.
uint32_t QelMakeImagePyramid(QelTextureRequest request);
