// The functions that the host offers to the engine through its records. On the thread that called
// the engine, all but those for memory find the OpenGL context that was current then.
#pragma once

#include <cstdint>

struct QelDrawBuffer;
struct QelTextureKey;

// Returns null if there is no memory.
using QelAllocateFunction = void* (*)(uint64_t byteCount);
using QelFreeFunction = void (*)(void* block);

// Called between the tiles of a ray-traced render; 0 cancels it.
using QelProgressFunction = uint8_t (*)(uint32_t tilesDone, uint32_t tilesTotal);

// Fills in size, row bytes and bit depth of the whole texture. The result is ignored.
using QelGetTextureSizeFunction = int16_t (*)(const QelTextureKey* key, QelDrawBuffer* buffer,
                                              void* appData);
// Delivers the pixels that `buffer` describes: copies them to `pixels` if `engineBuffer` is set,
// otherwise points `pixels` at the host's own memory. Only `tileRect` is wanted, and may be
// narrowed, of an image of the size `sceneSize`; in floats from 0 to 1 where `bitsPerPixel` is 32;
// whatever the host has. 0 is success.
//
// The ray tracer asks from several threads at once: each answer stays until its thread asks again.
using QelGetTextureFunction = int16_t (*)(const QelTextureKey* key, QelDrawBuffer* buffer,
                                          void* appData);
// Writes an image file. The last argument is always 0.
using QelSaveBufferFunction = int16_t (*)(const QelDrawBuffer* buffer, const char16_t* path,
                                          uint64_t options);

// The files to serve are in host/resources/: shader texts and graphs in shaders/, style sheets in
// styles/. Their `#include "name"` lines are the host's to expand. Without them OpenGL draws
// plainly.
//
// The resource loader for shader sources, style sheets, graphs and icons (as a QelDrawBuffer). 0 is
// success. The engine frees the pixels of an image, with the record's `freeFunction` or free().
using QelShaderProviderCallback = int16_t (*)(const char* name, void* buffer, uint32_t size);
