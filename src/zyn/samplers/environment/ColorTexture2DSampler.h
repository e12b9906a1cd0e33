#pragma once

#include "zyn/samplers/environment/Texture2DSampler.h"

namespace ZYN {

// Stores the colours of the level that it samples.
class ColorTexture2DSampler : public Texture2DSampler {
public:
    void release() override;
    void setTextureRegion(const Texture2D* texture, int32_t x0, int32_t x1, int32_t y0, int32_t y1,
                          uint32_t mipLevel) override;

    virtual float4 getColor(float u, float v) const; // of level 0
    float getCellWeight(int32_t x, int32_t y) const;

    // The two steps of setting a texture: the colours, and their weights.
    void fetchColors();
    void computeWeights();

    virtual float4 getCellColor(float2 uv) const;

protected:
    static float luminance(const float4& color);
    float getCellLuminance(int32_t x, int32_t y) const; // never negative, always a number

    std::vector<float4> mColors; // mnWidth x mnHeight
};

} // namespace ZYN
