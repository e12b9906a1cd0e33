// Uploads pixels into the bound texture. Errors of the driver throw ExceptionOGL. Marker files make
// every upload fail, to try out how callers cope.
#pragma once

#include <cstdint>

class QelGLObject;

// The largest width and height of a texture.
constexpr int kQelLargestTexture = 2048;

// Refuses kQelGLNoObject, of which OpenGL would make a texture: nothing is bound then.
void QelGLBindTexture(uint32_t target, uint32_t texture);

// As the OpenGL functions of these names. An image that is too large loses its right and lower
// part.
void QelGLTexImage2D(uint32_t target, int level, int internalFormat, int width, int height,
                     int border, uint32_t format, uint32_t type, const void* pixels);
void QelGLTexImage3D(uint32_t target, int level, int internalFormat, int width, int height,
                     int depth, int border, uint32_t format, uint32_t type, const void* pixels);
void QelGLBuild2DMipmaps(uint32_t target, int internalFormat, int width, int height,
                         uint32_t format, uint32_t type, const void* pixels); // for clients

// Names of kQelGLNoObject are passed over, and all of them are that afterwards.
void QelGLDeleteTextures(int count, uint32_t* textures);

// What the driver made of the format that was asked for.
void QelGLLogStoredFormat(const char* label, const QelGLObject& texture);

// Whether the card keeps the texture in its own memory. The log gets a warning if not.
bool QelGLCheckTextureResident(uint32_t texture);

// How many textures of a megabyte the card keeps at once.
int QelGLCheckAvailableVRAM(int most = 1024); // for clients

// Whether a 3D texture of this size and format can be had. False for formats other than colour with
// alpha, and luminance. For clients.
bool QelGLTestTexture3DProxy(int internalFormat, int width, int height, int depth);
