// The smaller copies of a texture, which it is seen by from afar.
#pragma once

#include <cstdint>

// Makes them anew from the texture itself. It must be bound to GL_TEXTURE_2D of the active unit.
void QelMakeTextureLevels(uint32_t texture);

// Before the context that is current goes: its program may be shared with others, which stay.
void QelReleaseTextureLevels();
