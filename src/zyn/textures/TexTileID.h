#pragma once

#include "zyn/core/memory/Memory.h"
#include "zyn/textures/Texture2D.h"
#include "zyn/textures/TextureTile2D.h"

namespace ZYN {

// A texture's entry for one of its tiles: where its texels are cached, if they are.
// A cached tile that goes to another place needn't tell render threads: its identifier changes, so
// that this one no longer fits.
struct TexTileID : public LibraryAllocated {
    std::atomic<uint32_t> mnID = 0; // 0: none
    std::atomic<TextureTile2D*> mpTile = nullptr;

    // Exact while the load lock is held.
    bool isValid() const {
        const uint32_t id = mnID.load(std::memory_order_acquire);
        return id != 0 && mpTile.load(std::memory_order_relaxed)->mnID == id;
    }

    // Reads a texel without the load lock. False when the tile isn't there, or was taken away
    // meanwhile: what was read may then be a mixture, and *out holds nothing of use.
    bool read(float2 local, TEXEL_FILTER filter, float4* out) const {
        const uint32_t id = mnID.load(std::memory_order_acquire);
        if (id == 0) return false;
        const TextureTile2D* tile = mpTile.load(std::memory_order_relaxed);
        if (tile->mnID.load(std::memory_order_acquire) != id) return false;
        *out = tile->read(local, filter);
        std::atomic_thread_fence(std::memory_order_acquire);
        return tile->mnID.load(std::memory_order_relaxed) == id;
    }
};

} // namespace ZYN
