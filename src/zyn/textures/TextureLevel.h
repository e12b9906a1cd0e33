#pragma once

#include <memory>

#include "zyn/textures/TexTileID.h"

namespace ZYN {

// One mip level of a texture: its size, and its table of tiles.
class TextureLevel : public LibraryAllocated {
public:
    struct Position {
        int32_t mnTileX;
        int32_t mnTileY;
        float4 mvLocal; // inside the tile; only x and y count
    };

    // In texels. False when there is no memory for the table.
    bool setSize(int32_t width, int32_t height);

    int32_t getWidth() const { return mnWidth; }
    int32_t getHeight() const { return mnHeight; }
    int32_t getTilesAcross() const { return mnTilesAcross; }
    int32_t getTilesDown() const { return mnTilesDown; }
    TexTileID& getEntry(int32_t tileX, int32_t tileY) const {
        return mpEntries[int64_t(tileY) * mnTilesAcross + tileX];
    }

    // Where a coordinate lies, whatever numbers it holds.
    Position locate(float2 uv, FETCH_MODE mode) const {
        const float4 p = address({uv.x, uv.y, 0, 0}, mode);
        const float4 texel = p * mvSize;
        // Rounding can put a coordinate just below an edge on the edge or beyond it.
        const __m128i tile =
            _mm_cvttps_epi32(Min(texel * (1.0f / TextureTile2D::kInterior), mvLastTile));
        const float4 local =
            texel - float4(_mm_cvtepi32_ps(tile)) * float(TextureTile2D::kInterior);
        return {_mm_cvtsi128_si32(tile), _mm_cvtsi128_si32(_mm_srli_si128(tile, 4)),
                clamp4(local, float4(0.0f), float4(TextureTile2D::kInterior))};
    }

private:
    // The coordinate from 0 to 1; what isn't finite counts as 0.
    float4 address(const float4& uv, FETCH_MODE mode) const {
        const __m128 magnitude = _mm_andnot_ps(_mm_set1_ps(-0.0f), uv);
        const float4 finite = _mm_and_ps(uv, _mm_cmple_ps(magnitude, _mm_set1_ps(FLT_MAX)));
        const float4 wrapped = finite - floor4(finite);
        if (mode == WRAP_UV) return wrapped;
        const float4 clamped = clamp4(finite, mvMin, mvMax);
        return mode == CLAMP_UV ? clamped : float4(wrapped.x, clamped.y, 0, 0);
    }

    int32_t mnWidth = 0;
    int32_t mnHeight = 0;
    int32_t mnTilesAcross = 0;
    int32_t mnTilesDown = 0;
    std::unique_ptr<TexTileID[]> mpEntries; // row by row

    // The same as vectors, for x and y.
    float4 mvSize{0.0f};
    float4 mvLastTile{0.0f};
    float4 mvMin{0.0f}; // clamped coordinates stay one texel away from the edge
    float4 mvMax{0.0f};
};

} // namespace ZYN
