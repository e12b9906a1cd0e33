#pragma once

#include "zyn/core/Array1D.h"
#include "zyn/samplers/environment/EnvTexture2DSampler.h"
#include "zyn/samplers/environment/GridSums.h"

namespace ZYN {

// Draws directions towards the light of a latitude-longitude image, as seen by a surface: bright
// places are likely, and so are those that the surface's reflection favours.
//
// The image is cut into tiles. For many directions, and for lobes of several widths around each, a
// table says how much light each tile sends there. A request draws a tile from the table of its
// direction and lobe, then a texel from the tile.
class TiledEnvTexture2DSampler final : public EnvTexture2DSampler {
public:
    // A point of the image, and its density over the unit square: 0 when nothing can be drawn.
    struct Sample {
        float2 mTexCoord;
        float mfDensity;
    };

    // Builds everything below. When it throws, the sampler is empty: -1 is thrown when there is no
    // memory, and what the texture's client throws passes through.
    void setEnvironmentTexture(const Texture2D* texture);

    // False for images that are too small to be worth it.
    bool hasTiles() const { return mTiles.mnColumns == kTileColumns && mTiles.mnRows == kTileRows; }

    // u and v are uniform numbers from 0 to 1; directions are those of the map.
    Sample sampleDiffuse(float u, float v, const float4& normal) const;
    Sample sampleGlossy(float u, float v, const float4& axis, float exponent) const;
    Sample sampleCombined(float u, float v, const float4& normal, const float4& axis,
                          float exponent, float diffuseWeight, float glossyWeight) const;

    // The mean colour around a point of the image. There must be a texture with a size.
    float4 getCellColor(float2 uv) const override;

    void release() override;

private:
    static constexpr int32_t kTileColumns = 32;
    static constexpr int32_t kTileRows = 16;
    static constexpr int32_t kLobes = 14;          // glossy ones, from narrow to wide
    static constexpr int32_t kTables = kLobes + 1; // for each direction; the last is diffuse

    struct LobeShapes;
    struct TileLight; // where a tile lies and how much light it sends

    void build(const Texture2D* texture);
    std::vector<TileLight> buildTiles();
    void buildTables(const std::vector<TileLight>& tiles);
    void fillTables(const float4& direction, const std::vector<TileLight>& tiles,
                    const LobeShapes& shapes, float* tables) const;

    // The texels of a tile, in those of the level: it begins at x, y.
    struct TileRegion {
        int32_t x, y;
        GridSums mTexels;
    };
    TileRegion regionOf(int32_t column, int32_t row) const;

    bool hasTables() const { return mTables.getSize() > 0; }
    const float* tablesFor(const float4& direction) const;
    Sample sampleTile(const GridSums::Cell& tile) const; // a texel of it

    GridSums mTiles;             // the grid of tiles
    int32_t mnTexelSumsSize = 0; // of one tile
    Array1D<float> mTexelSums;   // for each tile, row by row: the brightness of its texels
    Array1D<float> mTables;      // kTables for each direction: the light of the tiles
};

} // namespace ZYN
