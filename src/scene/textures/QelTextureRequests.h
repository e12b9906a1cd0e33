// Textures come from the host: the engine doesn't open image files. A request names the texture and
// the wanted format; the render state's two texture functions answer it.
//
// The delivered pixels belong to the host and are valid until the next request.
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

// The description of the pixels, and their size in bytes ignoring the mip level; none if there is
// no such texture.
struct QelTextureSize {
    QelTextureResponse response;
    uint64_t bytes;
};
std::optional<QelTextureSize> QelCallGetTextureSize(const QelTextureRequest& request);

// The pixels with their actual size and format. None if the host can't deliver. They are copied to
// `buffer`, or without one stay in the host's memory. `channelPositions` are those that the request
// wants to keep.
std::optional<QelTextureResponse> QelCallGetTexture(const QelTextureRequest& request,
                                                    void* buffer = nullptr,
                                                    const uint16_t* channelPositions = nullptr);

// Both calls with the usual request. The size is 0 if there is no such texture. For clients.
uint64_t QelGetTextureSizeForKey(const QelTextureKey& key, const QelRenderState* renderState,
                                 int bitDepth, int mipLevel);
std::optional<QelDrawBuffer> QelGetTextureForKey(const QelTextureKey& key,
                                                 const QelRenderState* renderState, int bitDepth,
                                                 int mipLevel, void* buffer = nullptr);

// A rectangle of a texture in the host's own size and format, with rows counted from the bottom.
std::optional<QelDrawBuffer> QelFetchTexturePixels(const QelTextureKey& key,
                                                   const QelRenderState* renderState, void* appData,
                                                   const QelRect& rectangle); // for clients
