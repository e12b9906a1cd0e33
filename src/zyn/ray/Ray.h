#pragma once

#include <cstdint>

#include "zyn/ray/MeshSet.h"
#include "zyn/ray/ShadedColor.h"

namespace ZYN {

class BackgroundShader;
class Primitive;

enum RAY_KIND : uint32_t {
    RAY_SEES = 0,     // camera rays and what they reflect, refract or gather
    RAY_SHADOW = 2,   // looks for what stands between a point and a light
    RAY_EMISSION = 4, // wants a surface's emission and nothing else
};

// The three bounce counters of a path.
enum RAY_COUNTER {
    COUNT_DIFFUSE,      // diffuse or glossy gathers
    COUNT_REFLECTION,   // mirror reflections
    COUNT_TRANSMISSION, // surfaces looked through
};

// A traced ray: the query, its result and the shaded hit. It is on the stack of the code that
// traces it.
// Distances are in lengths of the direction, which need not be 1: the point at distance t is
// mOrigin + t * mDirection.
struct alignas(16) Ray {
    // The line. Use setLine to set all three together.
    float4 mOrigin = {0, 0, 0, 1};
    float4 mDirection = float4(0.0f);        // no component but w is 0
    float4 mInverseDirection = float4(0.0f); // w = 0

    // The weights of the hit face's vertices. A query writes y and z (its u and v); shading sets x
    // to 1 - u - v.
    float4 mBarycentric = float4(0.0f);

    ShadedColor mShaded; // what the ray sees, once it is shaded

    // The sample of the image that the path belongs to. Child rays inherit all of it.
    float4 mFilmPosition = float4(0.0f); // x and y, 0 to 1 across the image
    int32_t mnViewCount = 1;
    int32_t mnView = 0;
    float mfDispersionSample = 0; // -1 to 1: where in the spectrum the path is
    uint32_t mnLane = 0;          // the pixel's place in its block
    uint32_t mnPacket = 0;
    uint32_t mnPass = 0;
    uint32_t mnPixelX = 0;
    uint32_t mnPixelY = 0;

    float mfWeight = 1;  // the chance that the path gathers light from other surfaces
    int32_t mnDepth = 0; // 0 for camera rays, one more for each generation

    // The interval to search. A hit becomes its far end.
    float mfTMin = 0;
    float mfTMax = kBigValuef;

    const Primitive* mpHit = nullptr;  // set by a query
    const Primitive* mpSkip = nullptr; // the surface that the ray leaves; queries pass it over

    const BackgroundShader* mpBackground = nullptr; // its own, see RenderContext::skyOf

    // The width of the ray's cone at distance t is base + spread * t. Each ray has a spread of its
    // own, for the length of its direction.
    float mfFootprintBase = 0;
    float mfFootprintSpread = 0;

    uint32_t mnFlags = 0;         // kind and counters, see below
    bool mbRawBackground = false; // a sphere map answers without its brightness and tint
    uint8_t mnInGround = 0;       // seen in so many mirrors of the ground, which aren't reflections
    bool mbOnlySurface = false;   // what traces the ray looks behind the surface itself
    bool mbBent = false;          // a rough surface on the path sent it on at random

    // The meshes with a volume that contain the origin, and the one that this ray's hit leaves or
    // enters.
    MeshSet mContaining;
    const TransformedGeometry* mpLeft = nullptr;
    const TransformedGeometry* mpEntered = nullptr;

    Ray() = default;

    Ray(const float4& origin, const float4& direction) { setLine(origin, direction); }

    // Continues from the parent's hit: one generation deeper, on the same path, starting behind the
    // surface that the parent hit. Before tracing, increment the counter of the ray's kind and set
    // mfTMin to the scene's ray epsilon.
    Ray(const Ray& parent, const float4& origin, const float4& direction)
        : Ray(parent, origin, direction, parent.mfWeight) {}
    Ray(const Ray& parent, const float4& origin, const float4& direction, float weight);

    void setLine(const float4& origin, const float4& direction) {
        mOrigin = origin;
        mDirection = withoutZeros(direction);
        mInverseDirection = inverseDirection(mDirection);
    }

    float4 pointAt(float t) const { return mOrigin + mDirection * t; }
    float4 hitPoint() const { return pointAt(mfTMax); }
    float footprintAt(float t) const { return mfFootprintBase + mfFootprintSpread * t; }

    // The unit direction from the hit back to the ray's origin.
    float4 viewVector() const { return -normalize(mDirection, 1e-20f, mDirection); }

    // Whether chance decides what the path meets. It rarely meets the sun or a small panel that
    // glows, and would leave a white dot in the picture when it does. So the light of such sources
    // counts only up to a limit: a sunlit wall is darker.
    bool isScattered() const { return mbBent || getCounter(COUNT_DIFFUSE) > 0; }
    static constexpr float kBrightestSource = 4;
    float4 limitSource(const float4& light) const {
        return isScattered() ? Min(light, float4(kBrightestSource)) : light;
    }

    // Begins again behind the surface that it hit, in the same direction and generation.
    void goOn();

    // Copies the sample of the image that the path belongs to.
    void inheritSample(const Ray& parent);

    // Copies the parent's containing meshes, updated by what its hit entered and left.
    void inheritMedia(const Ray& parent);

    // Bits 0 to 3 of mnFlags are the kind, followed by the counters with eight bits each.
    uint32_t getKind() const { return mnFlags & 15; }
    void setKind(uint32_t kind) { mnFlags = (mnFlags & ~15u) | kind; }

    uint32_t getCounter(RAY_COUNTER counter) const { return mnFlags >> shiftOf(counter) & 0xFF; }
    uint32_t getBounces() const { return mnFlags >> shiftOf(COUNT_DIFFUSE); } // all three counters
    void setCounter(RAY_COUNTER counter, uint32_t value) {
        mnFlags = (mnFlags & ~(0xFFu << shiftOf(counter))) | (value & 0xFF) << shiftOf(counter);
    }
    // A counter at 255 would overflow into the next one; the depth limits prevent that. Returns the
    // new flags.
    uint32_t incrementCounter(RAY_COUNTER counter) { return mnFlags += 1u << shiftOf(counter); }

private:
    static int shiftOf(RAY_COUNTER counter) { return 4 + 8 * counter; }
};

inline void Ray::inheritSample(const Ray& parent) {
    mFilmPosition = parent.mFilmPosition;
    mnViewCount = parent.mnViewCount;
    mnView = parent.mnView;
    mfDispersionSample = parent.mfDispersionSample;
    mnLane = parent.mnLane;
    mnPacket = parent.mnPacket;
    mnPass = parent.mnPass;
    mnPixelX = parent.mnPixelX;
    mnPixelY = parent.mnPixelY;
}

inline void Ray::inheritMedia(const Ray& parent) {
    mContaining = parent.mContaining;
    if (parent.mpEntered) mContaining.insert(parent.mpEntered);
    if (parent.mpLeft) mContaining.erase(parent.mpLeft);
    mpEntered = mpLeft = nullptr;
}

inline Ray::Ray(const Ray& parent, const float4& origin, const float4& direction, float weight)
    : mfWeight(weight),
      mnDepth(parent.mnDepth + 1),
      mfTMin(1e-9f),
      mpSkip(parent.mpHit),
      mpBackground(parent.mpBackground),
      mfFootprintBase(parent.footprintAt(parent.mfTMax)),
      mfFootprintSpread(parent.mfFootprintSpread * length(direction) / length(parent.mDirection)),
      mnFlags(parent.mnFlags),
      mnInGround(parent.mnInGround),
      mbBent(parent.mbBent) {
    inheritSample(parent);
    setLine(origin, direction);
    inheritMedia(parent);
}

inline void Ray::goOn() {
    const int32_t depth = mnDepth;
    *this = Ray(*this, hitPoint(), mDirection);
    mnDepth = depth;
}

} // namespace ZYN
