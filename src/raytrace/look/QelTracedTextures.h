// The host's textures in the ray tracer. None is held in full: the ray tracer fetches the blocks
// that its rays need from the host while it renders.
#pragma once

#include <memory>
#include <set>
#include <vector>

#include "records/QelHostFunctions.h"
#include "records/QelTextureKey.h"
#include "stereo/QelInBetweenPixels.h"
#include "zyn/zyn.h"

struct QelRaytraceRequest;
struct QelRenderState;

// Where to ask for pixels. All textures share one, so that a new render state reaches them all.
struct QelTextureHost {
    QelGetTextureSizeFunction getSize = nullptr;
    QelGetTextureFunction getPixels = nullptr;
    void* appData = nullptr;
    uint8_t wantsRawData = 0;
    QelInBetweenPixels* inBetween = nullptr; // may be null
    std::set<int32_t> incomplete = {};       // textures with pixels that the host didn't deliver
};

class QelTracedTextures {
public:
    // Previews of a material keep 8 bits in place of floats.
    QelTracedTextures(const ZYN::Ref<ZYN::IContext>& context, bool forPreview);

    // Before every render, since render threads ask this host.
    void SetHost(const QelRenderState& renderState, QelInBetweenPixels* inBetween);

    // Before every picture: the host may have by now what it didn't deliver for an earlier one.
    void DropIncomplete();

    // Null when the host doesn't know the texture. Throws qel_exception without memory. Heights
    // need finer steps than the bytes of an image that the host shrinks.
    ZYN::Ref<ZYN::ITexture2D> Get(const QelTextureKey& key, bool areHeights = false);
    ZYN::Ref<ZYN::ITexture2D> Get(const QelInterpolatedTextureKey& key);
    ZYN::Ref<ZYN::ITexture2D> Find(const QelTextureKey& key) const; // null when Get() made none

    // The host can hide a texture: what uses it looks as if it had none.
    bool IsHidden(const QelTextureKey& key) const;
    void Hide(const QelTextureKey& key);
    void Show(const QelTextureKey& key);

    // Forgets pixels that the host changed; rows count from the top, and an empty rectangle is the
    // whole texture. False when the texture has another size now, so that it must be made anew.
    bool ForgetPixels(const QelTextureKey& key, const QelRect& changed);

    // The next Get() makes the texture anew.
    void Drop(int32_t textureID);

    // Drops all textures; hidden ones stay hidden.
    void Clear();

private:
    struct Entry {
        QelTextureKey key;
        ZYN::Ref<ZYN::ITexture2D> texture;
        bool areHeights = false;
    };
    struct InBetweenEntry {
        QelInterpolatedTextureKey key;
        ZYN::Ref<ZYN::ITexture2D> texture;
    };
    // Of a picture between several when `between` is given; `key` is its first source then.
    ZYN::Ref<ZYN::ITexture2D> Make(const QelTextureKey& key,
                                   const QelInterpolatedTextureKey* between, bool areHeights);

    const ZYN::Ref<ZYN::IContext> fContext;
    const bool fForPreview;
    const std::shared_ptr<QelTextureHost> fHost;
    std::vector<Entry> fTextures;
    std::vector<InBetweenEntry> fInBetween;
    std::vector<QelTextureKey> fHidden;
};
