/*
 * Rates a point of the texture by the mean of its three colour channels, and sets the region
 * before the integral tables are computed over it.
 */
#include "zyn/samplers/environment/Texture2DSampler.h"

#include "zyn/textures/Texture2D.h"

namespace ZYN {

float Texture2DSampler::getValue(float u, float v) const {
    if (!mpTexture) return 0;
    const float4 color = mpTexture->fetchTexel({u, v}, 0, CLAMP_UV);
    return (color.x + color.y + color.z) * 0.3333f;
}

void Texture2DSampler::setTextureRegion(const Texture2D* texture, int32_t x0, int32_t x1,
                                        int32_t y0, int32_t y1, uint32_t mipLevel) {
    mpTexture = texture;
    mnMipLevel = mipLevel;
    // Without a texture, the old region and tables stay, and getValue() returns 0.
    if (!texture) return;
    setRegion(x0, x1, y0, y1);
    computeIntegralTables();
}

void Texture2DSampler::setTexture(const Texture2D* texture, uint32_t mipLevel) {
    // At level 2, a 1024 x 512 texture gives a region of 256 x 128.
    const int32_t width = texture ? texture->getWidth() >> mipLevel : 0;
    const int32_t height = texture ? texture->getHeight() >> mipLevel : 0;
    setTextureRegion(texture, 0, width, 0, height, mipLevel);
}

} // namespace ZYN
