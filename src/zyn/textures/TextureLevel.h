#pragma once

#include <algorithm>
#include <cmath>
#include <memory>

#include "zyn/textures/TexTileID.h"

namespace ZYN {

// One side of a mip level, cut into tiles.
class TextureAxis {
public:
    struct Position {
        int32_t mnTile;
        float mfLocal; // inside the tile, in texels
    };

    TextureAxis() = default;
    explicit TextureAxis(int32_t texels)
        : mnTexels(texels),
          mnLastTile((texels - 1) / TextureTile2D::kInterior),
          mfTexels(static_cast<float>(texels)) {}

    int32_t getTexels() const { return mnTexels; }
    int32_t getTiles() const { return mnLastTile + 1; }

    // Coordinates run from 0 to 1. Any number is good; what isn't finite counts as 0.
    Position locateWrapped(float coordinate) const {
        constexpr float kWhole = 8388608; // floats from here on have no fraction
        if (!(std::fabs(coordinate) < kWhole)) return {0, 0};
        const float truncated = static_cast<float>(static_cast<int32_t>(coordinate));
        const float floor = truncated > coordinate ? truncated - 1 : truncated;
        return locate(coordinate - floor);
    }

    // Ends at the centre of the last texel: beyond it, a blend would take in the opposite edge.
    Position locateClamped(float coordinate) const {
        if (!std::isfinite(coordinate)) coordinate = 0;
        const float margin = 0.5f / mfTexels;
        return locate(std::min(std::max(coordinate, margin), 1 - margin));
    }

private:
    // Rounding can put a coordinate just below an edge on the edge or beyond it.
    Position locate(float coordinate) const {
        constexpr float kInterior = TextureTile2D::kInterior;
        const float texel = coordinate * mfTexels;
        const int32_t tile = std::min(static_cast<int32_t>(texel * (1 / kInterior)), mnLastTile);
        const float local = texel - static_cast<float>(tile) * kInterior;
        return {tile, std::min(std::max(local, 0.0f), kInterior)};
    }

    int32_t mnTexels = 0;
    int32_t mnLastTile = 0;
    float mfTexels = 0;
};

// One mip level of a texture: its size, and its table of tiles.
class TextureLevel : public LibraryAllocated {
public:
    // In texels. False when there is no memory for the table.
    bool setSize(int32_t width, int32_t height) {
        mX = TextureAxis(width);
        mY = TextureAxis(height);
        mpEntries.reset(new TexTileID[static_cast<size_t>(mX.getTiles()) * mY.getTiles()]);
        return mpEntries != nullptr;
    }

    const TextureAxis& getX() const { return mX; }
    const TextureAxis& getY() const { return mY; }
    TexTileID& getEntry(int32_t tileX, int32_t tileY) const {
        return mpEntries[static_cast<int64_t>(tileY) * mX.getTiles() + tileX];
    }

private:
    TextureAxis mX;
    TextureAxis mY;
    std::unique_ptr<TexTileID[]> mpEntries; // row by row
};

} // namespace ZYN
