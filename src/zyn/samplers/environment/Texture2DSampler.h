#pragma once

#include "zyn/samplers/AreaSampler.h"

namespace ZYN {

class Texture2D;

// Samples an image by its brightness. Doesn't count the texture: the owner of the sampler keeps it.
class Texture2DSampler : public AreaSampler {
public:
    float getValue(float u, float v) const override;

    // The relative weight of an image cell.
    virtual float getSolidAngleFactor(float /*u*/, float /*v*/) const { return 1; }

    // The region is in texels of the level.
    virtual void setTextureRegion(const Texture2D* texture, int32_t x0, int32_t x1, int32_t y0,
                                  int32_t y1, uint32_t mipLevel);
    void setTexture(const Texture2D* texture, uint32_t mipLevel);

protected:
    const Texture2D* mpTexture = nullptr;
    uint32_t mnMipLevel = 0;
};

} // namespace ZYN
