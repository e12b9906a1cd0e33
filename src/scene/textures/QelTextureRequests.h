// Textures come from the host: the engine opens no image files. A request says which texture and in
// what form; the host's two texture functions of the render state answer it.
//
// The pixels that the host hands over stay its own and are valid until the next request.
#pragma once

#include "records/QelTextureRequest.h"
#include "records/QelTextureResponse.h"

struct QelRenderState;

// The usual request: the whole texture, or the key's rectangle of it, with four channels. The bit
// depth is 8 or 32 per channel; each mip level halves the size.
void QelBuildTextureRequest(QelTextureRequest* request, const QelTextureKey& key,
                            const QelRenderState* renderState, int bitDepth, int mipLevel);

// The bytes that the pixels will need, and the description of them; 0 when there is no such
// texture. The size doesn't consider the mip level.
uint64_t QelCallGetTextureSize(const QelTextureRequest& request, QelTextureResponse* response);

// The pixels, with the size and format that they really have. False when the host can't deliver.
// Channel positions in the response count when the request says to keep them.
bool QelCallGetTexture(const QelTextureRequest& request, QelTextureResponse* response);

// Both calls with the usual request.
uint64_t QelGetTextureSizeForKey(const QelTextureKey& key, const QelRenderState* renderState,
                                 int bitDepth, int mipLevel);
bool QelGetTextureForKey(QelDrawBuffer* buffer, const QelTextureKey& key,
                         const QelRenderState* renderState, int bitDepth, int mipLevel);

// One rectangle of a texture in the host's own size and format, with its rows counted from the
// bottom.
bool QelFetchTexturePixels(const QelTextureKey& key, const QelRenderState* renderState,
                           QelDrawBuffer* buffer, void* appData, const QelRect& rectangle);

// Where the next requests want their pixels, instead of in the host's memory. There is one such
// buffer for the whole process: set it, make one request, clear it.
void QelTextureSetScratchBuffer(void* buffer);
void QelTextureClearScratchBuffer();

// The steps of a request.

// `out` becomes the buffer that asks for the request's strip or rectangle only.
void QelAdjustBufferForSubRect(QelDrawBuffer* out, const QelDrawBuffer& in,
                               const QelTextureRequest& request,
                               const QelTextureResponse& response);

void QelSetChannelPositions(uint16_t positions[4], int32_t* channelCount,
                            const QelTextureRequest& request);
