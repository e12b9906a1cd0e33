// Textures come from the host: the engine opens no image files. A request says which texture and in
// what form; the host's two texture functions of the render state answer it.
//
// The pixels that the host hands over stay its own and are valid until the next request.
#pragma once

#include <optional>

#include "records/QelTextureRequest.h"
#include "records/QelTextureResponse.h"

struct QelRenderState;

// The usual request: the whole texture, or the key's rectangle of it, with four channels. The bit
// depth is 8 or 32 per channel; each mip level halves the size.
QelTextureRequest QelBuildTextureRequest(const QelTextureKey& key,
                                         const QelRenderState* renderState, int bitDepth,
                                         int mipLevel);

// The description of the pixels, and the bytes that they will need; none when there is no such
// texture. The size doesn't consider the mip level.
struct QelTextureSize {
    QelTextureResponse response;
    uint64_t bytes;
};
std::optional<QelTextureSize> QelCallGetTextureSize(const QelTextureRequest& request);

// The pixels, with the size and format that they really have. None when the host can't deliver.
// They come into `buffer`, or without one in the host's own memory. `channelPositions` are those
// that the request wants to keep.
std::optional<QelTextureResponse> QelCallGetTexture(const QelTextureRequest& request,
                                                    void* buffer = nullptr,
                                                    const uint16_t* channelPositions = nullptr);

// Both calls with the usual request. The size is 0 when there is no such texture.
uint64_t QelGetTextureSizeForKey(const QelTextureKey& key, const QelRenderState* renderState,
                                 int bitDepth, int mipLevel);
std::optional<QelDrawBuffer> QelGetTextureForKey(const QelTextureKey& key,
                                                 const QelRenderState* renderState, int bitDepth,
                                                 int mipLevel, void* buffer = nullptr);

// One rectangle of a texture in the host's own size and format, with its rows counted from the
// bottom.
std::optional<QelDrawBuffer> QelFetchTexturePixels(const QelTextureKey& key,
                                                   const QelRenderState* renderState, void* appData,
                                                   const QelRect& rectangle);
