// Delivers blocks of one host texture to the ray tracer, on its render threads.
#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "math/shapes/QelRectangle.h"
#include "raytrace/look/QelTracedTextures.h"

// What the host tells of a texture, and in which form its pixels are asked for.
struct QelTexelFormat {
    int32_t documentWidth = 0;
    int32_t documentHeight = 0;
    int32_t channels = 4;
    int32_t bitsPerChannel = 32;
    // The host may shrink the image, which loses what is finer than its own steps.
    bool mayBeShrunk = false;

    int32_t BytesPerPixel() const { return channels * bitsPerChannel / 8; }
};

class QelTexelSource final : public ZYN::ITexture2D::ICallback {
public:
    // `between` makes it a picture between several, as large as the first of them, which is `key`.
    QelTexelSource(std::shared_ptr<QelTextureHost> host, const QelTextureKey& key,
                   const QelTexelFormat& format,
                   const QelInterpolatedTextureKey* between = nullptr);

    // Of the key's part of the document.
    int32_t Width() const { return WidthOf(fArea); }
    int32_t Height() const { return HeightOf(fArea); }

    bool loadRegion(const ZYN::TextureRequest& request, ZYN::ITexture2D::ICallbackHandler* handler,
                    bool onlyAsks) override;

    // Only whole documents, and no larger than what is good to have in memory at once.
    bool makesLevel(int32_t width, int32_t height) const override;

private:
    void LoadLevel(const ZYN::TextureRequest& request,
                   ZYN::ITexture2D::ICallbackHandler* handler) const;
    QelDrawBuffer MakeRequest(int32_t width) const;
    // The rectangle's pixels as the host delivers them, top row first; null when it can't. `part`
    // is what they cover of it.
    bool GetPixels(QelDrawBuffer* buffer) const;
    const uint8_t* Fetch(const QelRect& wanted, QelRect* part, int32_t* rowBytes) const;
    // Once for each texture.
    void TellFailure(const char* what) const;

    const std::shared_ptr<QelTextureHost> fHost;
    const QelTextureKey fKey;
    std::optional<QelInterpolatedTextureKey> fBetween;
    QelTexelFormat fFormat;
    QelRect fArea; // in pixels of the document
    mutable std::atomic_flag fFailureIsTold;
};
