// The icons and texts that the engine shows over the picture. It asks for them by name, as it does
// for shader texts.
#pragma once

#include <cstdint>

// The editor's answer to everything that the engine asks for by name: shader texts, style files and
// images, told apart by the size of the buffer. 0 is success.
int16_t ServeEditorResource(const char* name, void* buffer, uint32_t size);

// Only images. `buffer` is a QelDrawBuffer; its pixels come from malloc.
int16_t ServeOverlayImage(const char* name, void* buffer);
