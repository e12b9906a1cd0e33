// The host's images on the graphics card. Everything that shows an image shares its texture.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "gl/textures/QelGLCachedTexture.h"
#include "gl/textures/QelTextureLevels.h"

class QelTextureStore {
public:
    using Ref = std::shared_ptr<const QelGLCachedTexture>;

    // Fetches the image when it isn't there yet. Null when the host has switched it off or can't
    // deliver it; the host isn't asked again for one that it refused until Update(). Throws
    // ExceptionOGL when the card has no room.
    Ref Get(const QelTextureWish& wish, const QelRenderState& state, const QelGLSupports& supports);

    // The host has other pixels for the image.
    void Update(const QelTextureKey& key, const QelRenderState& state,
                const QelGLSupports& supports);

    // The host can switch an image off: what uses it looks as if it had none.
    void SwitchOff(const QelTextureKey& key);
    void SwitchOn(const QelTextureKey& key);
    bool IsOff(const QelTextureKey& key) const;

    uint64_t Bytes() const; // on the card
    void DropUnused();      // textures that nothing but this store holds
    void Clear();           // images that are off stay so
    void Release();         // forgets that too

private:
    QelTextureLevels fLevels;
    std::unordered_multimap<int32_t, std::shared_ptr<QelGLCachedTexture>> fTextures; // by host id
    std::vector<QelTextureWish> fRefused;
    std::vector<QelTextureKey> fOff;
};
