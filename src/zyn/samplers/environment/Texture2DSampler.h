#pragma once

#include "zyn/samplers/AreaSampler.h"

namespace ZYN {

class Texture2D;

// Follows the brightness of an image. The texture isn't counted: whoever owns the sampler keeps it.
class Texture2DSampler : public AreaSampler {
public:
    float getValue(float u, float v) const override;

    // What a cell of the image stands for, relative to the others.
    virtual float getSolidAngleFactor(float /*u*/, float /*v*/) const { return 1; }

    // The region counts in texels of the level.
    virtual void setTextureRegion(const Texture2D* texture, int32_t x0, int32_t x1, int32_t y0,
                                  int32_t y1, uint32_t mipLevel);
    void setTexture(const Texture2D* texture, uint32_t mipLevel);

protected:
    const Texture2D* mpTexture = nullptr;
    uint32_t mnMipLevel = 0;
};

} // namespace ZYN
