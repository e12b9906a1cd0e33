/*
 * Derives a mip level's tile counts and float vectors from its size, then makes a table with one
 * entry per tile.
 */
#include "zyn/textures/TextureLevel.h"

namespace ZYN {

static int32_t TilesFor(int32_t texels) {
    constexpr int32_t kInterior = TextureTile2D::kInterior;
    // A partly filled tile counts as a whole one: at 254 texels a tile, 254 texels need 1 and 255
    // need 2.
    return texels / kInterior + (texels % kInterior != 0);
}

bool TextureLevel::setSize(int32_t width, int32_t height) {
    mnWidth = width;
    mnHeight = height;
    mnTilesAcross = TilesFor(width);
    mnTilesDown = TilesFor(height);
    mvSize = float4(static_cast<float>(width), static_cast<float>(height), 0, 0);
    mvLastTile =
        float4(static_cast<float>(mnTilesAcross - 1), static_cast<float>(mnTilesDown - 1), 0, 0);
    mvMin = float4(1.0f / static_cast<float>(width), 1.0f / static_cast<float>(height), 0, 0);
    mvMax = float4(1.0f) - mvMin;
    mpEntries.reset(new TexTileID[static_cast<size_t>(mnTilesAcross) * mnTilesDown]);
    return mpEntries != nullptr;
}

} // namespace ZYN
