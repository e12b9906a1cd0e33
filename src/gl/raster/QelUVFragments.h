// What the shading programs of texture space compute, for the software rasterizer: the two must
// agree, since the user sees the same texture with and without OpenGL.
#pragma once

#include <cstdint>

#include "math/float4.h"
#include "records/QelDrawBuffer.h"
#include "records/QelTypes.h"

// Reads an image of 8-bit channels between its pixels.
class QelSimpleTextureSampler {
public:
    QelSimpleTextureSampler() = default; // reads opaque black
    explicit QelSimpleTextureSampler(const QelDrawBuffer& image);

    // Red, green, blue and alpha from 0 to 255. (0, 0) is the outer corner of the first pixel, (1,
    // 1) that of the last one; beyond them the image repeats. Opaque black where all pixels round
    // the place are transparent.
    float4 Sample(float u, float v) const;

private:
    const uint8_t* fPixels = nullptr;
    int64_t fRowBytes = 0;
    int fWidth = 0, fHeight = 0;
};

// A map moved to new coordinates, over the colour that shows through it.
struct QelUVUnlitTexture {
    QelSimpleTextureSampler texture;
    float4 baseColor = {0, 0, 0, 255};
    bool asOpacity = false; // the map's alpha alone, times the base colour

    // `place` holds the old texture coordinate in x and y. Returns a packed pixel.
    uint32_t Shade(const float4& place) const;
};

// A normal map made from a bump map, which may lie over another normal map.
struct QelUVNormalMap {
    QelSimpleTextureSampler bumpMap, normalMap;
    bool usesNormalMap = false;
    float strength = 1;
    float stepU = 0, stepV = 0; // to the neighbours whose difference is the slope
    QelMatrix bumpMatrix, normalMatrix;

    uint32_t Shade(const float4& place, const float4& tangent, const float4& binormal) const;
};
