#pragma once

#include "zyn/core/memory/Array1D.h"
#include "zyn/samplers/environment/EnvTexture2DSampler.h"
#include "zyn/samplers/environment/GridSums.h"

namespace ZYN {

// Draws directions to the light of a latitude-longitude image, as seen by a surface: prefers bright
// places, and those that the surface reflects most.
//
// The image is divided into tiles. For many directions, and for lobes of several widths around
// each, a table stores each tile's light. A request draws a tile from the table of its direction
// and lobe, then a texel from the tile.
class TiledEnvTexture2DSampler final : public EnvTexture2DSampler {
public:
    // A point of the image, and its density over the unit square: 0 if nothing can be drawn.
    struct Sample {
        float2 mTexCoord;
        float mfDensity;
    };

    // Builds everything below. Throws std::bad_alloc without memory, and anything that the
    // texture's client throws; the sampler is empty then.
    void setEnvironmentTexture(const Texture2D* texture);

    // False if the image is too small for tiles.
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
    void fetchMeanColors();
    std::vector<TileLight> buildTiles();
    void buildTables(const std::vector<TileLight>& tiles);
    void fillTables(const float4& direction, const std::vector<TileLight>& tiles,
                    const LobeShapes& shapes, float* tables) const;

    // The part of the level that a tile covers, in texels from x, y.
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
