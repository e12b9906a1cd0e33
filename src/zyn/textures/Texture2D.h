#pragma once

#include "zyn/math/Vector.h"
#include "zyn/textures/ITexture2D.h"
#include "zyn/textures/Texture.h"

namespace ZYN {

class TextureCache;

// What happens to coordinates outside 0 to 1. Clamping stays one texel away from the edge.
enum FETCH_MODE { WRAP_UV, WRAP_U_CLAMP_V, CLAMP_UV };

enum TEXEL_FILTER { FILTER_BILINEAR, FILTER_NEAREST };

// The base of the image textures, which differ in the channels they keep.
class Texture2D : public Texture, public virtual ITexture2D, public ITexture2D::ICallbackHandler {
    ZYN_ASSET_TYPE(Texture2D, Texture)

public:
    int32_t getWidth() const override { return mnWidth; }
    int32_t getHeight() const override { return mnHeight; }
    int32_t getMipLevelCount() const override { return mnLevelCount; }

    // Binds the texture to the cache that its tiles live in. The cache must outlive it.
    void setTextureCache(TextureCache* cache);

    // The colour at a point of the image, for all render threads at the same time. It may call the
    // client for the texels, so it takes a lock when they aren't there yet.
    // Any number is a legal coordinate; a level outside the texture's, or a texture without levels,
    // is answered too.
    float4 fetchTexel(float2 uv, int32_t level, FETCH_MODE mode = WRAP_UV,
                      TEXEL_FILTER filter = FILTER_BILINEAR) const;

protected:
    int32_t mnWidth = 0;
    int32_t mnHeight = 0;
    int32_t mnLevelCount = 0;
};

} // namespace ZYN
