/*
 * Copies a region of one mip level into a grid of colours and weighs each cell by its luminance
 * and solid angle. setRegion comes first because fetchColors takes its size from mValues; the
 * weights need the colours, and the integral tables come last.
 */
#include "zyn/samplers/environment/ColorTexture2DSampler.h"

#include <algorithm>

#include "zyn/textures/Texture2D.h"

namespace ZYN {

void ColorTexture2DSampler::release() {
    // Swapping with an empty vector gives the memory back, which clear wouldn't do.
    std::vector<float4>().swap(mColors);
    Texture2DSampler::release();
}

void ColorTexture2DSampler::setTextureRegion(const Texture2D* texture, int32_t x0, int32_t x1,
                                             int32_t y0, int32_t y1, uint32_t mipLevel) {
    mpTexture = texture;
    mnMipLevel = mipLevel;
    if (!texture) return;
    setRegion(x0, x1, y0, y1);
    fetchColors();
    computeWeights();
    computeIntegralTables();
}

float4 ColorTexture2DSampler::getColor(float u, float v) const {
    return mpTexture ? mpTexture->fetchTexel({u, v}, 0, CLAMP_UV) : float4(0.0f);
}

void ColorTexture2DSampler::fetchColors() {
    if (!mpTexture) return;
    mColors.resize(mValues.size());
    const int32_t levelWidth = mpTexture->getWidth() >> mnMipLevel;
    const int32_t levelHeight = mpTexture->getHeight() >> mnMipLevel;
    if (levelWidth == 0 || levelHeight == 0) return;

    const int32_t level = static_cast<int32_t>(mnMipLevel);
    float4* color = mColors.data();
    for (int32_t y = 0; y < mnHeight; ++y)
        for (int32_t x = 0; x < mnWidth; ++x) {
            // Half a cell on, so that each fetch hits a texel's centre: column 8 of a level 64
            // wide is read at 8.5 / 64 = 0.133.
            const float2 centre = {(mnOriginX + x + 0.5f) / levelWidth,
                                   (mnOriginY + y + 0.5f) / levelHeight};
            *color++ = mpTexture->fetchTexel(centre, level, CLAMP_UV);
        }
}

float ColorTexture2DSampler::luminance(const float4& color) {
    return 0.299f * color.x + 0.587f * color.y + 0.114f * color.z;
}

// A single NaN or infinite texel mustn't spoil the sums of the whole image.
float ColorTexture2DSampler::getCellLuminance(int32_t x, int32_t y) const {
    const float value = luminance(mColors[mnWidth * y + x]);
    return value > 0 && value <= FLT_MAX ? value : 0;
}

float ColorTexture2DSampler::getCellWeight(int32_t x, int32_t y) const {
    if (!mpTexture) return 0;
    const int32_t levelWidth = mpTexture->getWidth() >> mnMipLevel;
    const int32_t levelHeight = mpTexture->getHeight() >> mnMipLevel;
    if (levelWidth == 0 || levelHeight == 0) return 0;
    return getSolidAngleFactor((mnOriginX + x + 0.5f) / levelWidth,
                               (mnOriginY + y + 0.5f) / levelHeight) *
           getCellLuminance(x, y);
}

void ColorTexture2DSampler::computeWeights() {
    // In double precision, since a float sum over a large image would lose dim cells.
    double sum = 0;
    for (int32_t y = 0; y < mnHeight; ++y)
        for (int32_t x = 0; x < mnWidth; ++x)
            sum += mValues[mnWidth * y + x] = getCellWeight(x, y);
    // The inverse of the mean weight, so that weight times scale averages 1 over the grid. Weights
    // 1, 1, 2 and 4 give 4 / 8 = 0.5, and the last cell a density of 2.
    mfDensityScale = sum > 0 ? static_cast<float>(mValues.size() / sum) : 0;
}

float4 ColorTexture2DSampler::getCellColor(float2 uv) const {
    if (mColors.empty()) return float4(0.0f);
    // The factor keeps uv.x = 1 in the last column: a width of 512 gives 511.99, thus 511.
    const int32_t column = static_cast<int32_t>(mnWidth * uv.x * 0.99999f);
    const int32_t row = static_cast<int32_t>(mnHeight * uv.y * 0.99999f);
    return mColors[std::clamp(row, 0, mnHeight - 1) * mnWidth + std::clamp(column, 0, mnWidth - 1)];
}

} // namespace ZYN
