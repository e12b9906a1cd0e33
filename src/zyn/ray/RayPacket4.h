#pragma once

#include <cstdint>

#include "zyn/ray/ShadedColor.h"

namespace ZYN {

class Primitive;

// What the camera makes of four places in the image. A row has one component of all four rays, so
// that one instruction handles them all; [0], [1], [2] are x, y, z.
struct CameraRays {
    float4 mOrigin[4];
    float4 mDirection[4];
    float4 mEyePoint[4];
    float4 mFootprintBase, mFootprintSpread;
};

// Four camera rays, for a block of 2 x 2 pixels or all for one.
struct alignas(16) RayPacket4 : CameraRays {
    // Set by the film's filter: the sample's position in the image, 0 to 1 from left and bottom.
    float4 mFilmX, mFilmY;

    // Set by the tile loop. Directions contain no zeros by then.
    float4 mInverseDirection[3];
    float4 mSampleValues; // each path's dispersion sample
    uint32_t mnPass, mnBlockX, mnBlockY;
    bool mbOnePixel = false;
    int32_t mnViewCount;
    int32_t mnViews[4];

    // The interval to search, narrowed by a clipper.
    float4 mMinDistance, mMaxDistance;

    // Set by a query. Bit i of a mask belongs to ray i.
    float4 mEntryDistance;   // where the ray enters the searched part
    float4 mClosestDistance; // the nearest hit so far
    float4 mBarycentricU, mBarycentricV;
    uint32_t mnActiveMask; // rays that reach the scene's box
    uint32_t mnHitMask;    // rays that hit something; the caller clears it first
    const Primitive* mpHit[4];

    ShadedColor mResults[4]; // filled by shading

    // The block's pixel that a ray belongs to, and its sample number in that pixel.
    uint32_t pixelOf(uint32_t ray) const { return mbOnePixel ? 0 : ray; }
    uint32_t sampleOf(uint32_t ray) const { return mbOnePixel ? 4 * mnPass + ray : mnPass; }

    float4 origin(int ray) const { return lanes(mOrigin, ray, 1); }
    float4 direction(int ray) const { return lanes(mDirection, ray, 0); }
    float4 eyePoint(int ray) const { return lanes(mEyePoint, ray, 1); }

private:
    static float4 lanes(const float4* rows, int ray, float w) {
        return {rows[0][ray], rows[1][ray], rows[2][ray], w};
    }
};

} // namespace ZYN
