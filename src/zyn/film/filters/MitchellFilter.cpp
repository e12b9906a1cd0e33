/*
 * Adds each sample to the pixels around it with a weight that falls with distance and is slightly
 * negative further out. Colours and weights are summed in two buffers with the same indices, both
 * cleared by beginTile; normalise divides one by the other.
 */
#include "zyn/film/filters/MitchellFilter.h"

#include <algorithm>

namespace ZYN {

void MitchellFilter::setSharpness(float sharpness) {
    // With a sharpness of 0.2, c is 0.4. Both pieces then give 0.2 / 6 at distance 1, where they
    // meet, and the outer one ends at 0 at distance 2.
    const float b = sharpness, c = (1 - sharpness) / 2;
    mOuter = float4(-b - 6 * c, 6 * b + 30 * c, -12 * b - 48 * c, 8 * b + 24 * c) / float4(6.0f);
    mInner = float4(12 - 9 * b - 6 * c, -18 + 12 * b + 6 * c, 0, 6 - 2 * b) / float4(6.0f);
}

void MitchellFilter::beginTile(int32_t x0, int32_t y0) {
    GridFilter::beginTile(x0, y0);
    std::ranges::fill(mWeights, 0.0f);
}

// The cubic at four distances of up to 2 pixels.
float4 MitchellFilter::weigh(const float4& distance) const {
    // Clears the sign bits, which leaves the absolute distances.
    const float4 t = _mm_andnot_ps(_mm_set1_ps(-0.0f), distance);
    const auto cubic = [&t](const float4& k) {
        return ((t * k.x + float4(k.y)) * t + float4(k.z)) * t + float4(k.w);
    };
    const __m128 isOuter = _mm_cmpgt_ps(t, _mm_set1_ps(1));
    return _mm_or_ps(_mm_and_ps(isOuter, cubic(mOuter)), _mm_andnot_ps(isOuter, cubic(mInner)));
}

void MitchellFilter::addPacket4(int32_t, int32_t, const RayPacket4& packet, int view, int) {
    for (int i = 0; i < 4; ++i) {
        const ShadedColor& result = packet.mResults[i];
        float4 value = result.mColor * result.mOpacity;
        value.w = result.meanOpacity();

        // The sample, and the centre of the first of the 4 x 4 pixels.
        const float x = mSampleX[i], y = mSampleY[i];
        // A sample at x = 10.3 rounds to 10, so the columns are 8 to 11 and their centres lie
        // -1.8, -0.8, 0.2 and 1.2 away.
        const float4 nearest = round4({x, y, 0, 0});
        const float left = nearest.x - kRadius, top = nearest.y - kRadius;
        const float4 steps(0.5f, 1.5f, 2.5f, 3.5f);
        const float4 weightsX = weigh(float4(left - x) + steps);
        const float4 weightsY = weigh(float4(top - y) + steps);

        const auto firstColumn = static_cast<int32_t>(left), firstRow = static_cast<int32_t>(top);
        for (int column = 0; column < 4; ++column) {
            // Skipped columns get no weight either, so normalise still divides by the right sum.
            if (!mViews.contains(firstColumn + column, view)) continue;
            for (int row = 0; row < 4; ++row) {
                // Samples lie up to kRadius outside the tile and reach kRadius further, which
                // kBorder just covers.
                const int32_t index = indexOf(firstColumn + column, firstRow + row);
                const float weight = weightsX[column] * weightsY[row];
                mPixels[index] += value * weight;
                mWeights[index] += weight;
            }
        }
    }
}

void MitchellFilter::normalise() {
    for (int32_t y = mnTileY; y < mnTileY + mnTileHeight; ++y) {
        for (int32_t x = mnTileX; x < mnTileX + mnTileWidth; ++x) {
            const float weight = mWeights[indexOf(x, y)];
            if (weight == 0) continue; // the render was stopped before
            float4& pixel = mPixels[indexOf(x, y)];
            const float alpha = pixel.w;
            // The negative weights can bring the alpha sum to zero or below; the weight sum then
            // serves as divisor.
            pixel = pixel / float4(alpha > 0 ? alpha : weight);
            pixel.w = alpha / weight;
        }
    }
}

} // namespace ZYN
