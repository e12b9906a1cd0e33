#pragma once

#include "zyn/film/filters/GridFilter.h"

namespace ZYN {

// Spreads each sample over the 4 x 4 pixels around it, weighted by Mitchell and Netravali's cubic
// with B + 2C = 1.
class MitchellFilter : public GridFilter {
public:
    void setSharpness(float sharpness); // B

    // A pixel uses samples from the columns around it, which belong to other views.
    bool packetInView(int32_t, int32_t, int) const override { return true; }
    void beginTile(int32_t x0, int32_t y0) override;
    void addPacket4(int32_t x, int32_t y, const RayPacket4& packet, int view, int eye) override;
    void normalise() override;

protected:
    static constexpr int32_t kRadius = 2;

    explicit MitchellFilter(const Grid& grid) : GridFilter(grid) { setSharpness(0.2f); }

private:
    float4 weigh(const float4& distance) const;

    float mWeights[kBufferPixels]; // the sum for each pixel, whose colours are sums too

    // Coefficients of t^3, t^2, t and 1, for distances from 1 to 2 pixels and up to 1.
    float4 mOuter, mInner;
};

} // namespace ZYN
