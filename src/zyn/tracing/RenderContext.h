#pragma once

#include <algorithm>
#include <atomic>
#include <span>

#include "zyn/core/memory/Memory.h"
#include "zyn/math/IRect2D.h"
#include "zyn/ray/Ray.h"
#include "zyn/samplers/MersenneTwister.h"
#include "zyn/samplers/ProgressiveIntegrator2D.h"
#include "zyn/tracing/IOROrderedList.h"

namespace ZYN {

class BackgroundShader;
class Camera;
class Clipper;
class Framebuffer;
class GroundPlane;
class PrimitiveSet;
class RayQueryTree;

// The surroundings as a ray sees them that leaves the scene.
struct Sky {
    const BackgroundShader* mpBackground;
    bool mbRaw; // without its brightness and tint

    constexpr explicit Sky(const BackgroundShader* background, bool raw = false)
        : mpBackground(background), mbRaw(raw) {}

    // Whether it may have a sun. Rays can be drawn towards one.
    bool mayHaveSun() const;
    // What a path counts of its light, see Ray::limitSource. All of it without a sun.
    float4 limit(const Ray& ray, const float4& light) const;
};
inline constexpr Sky kNoSky(nullptr);

struct RenderSettings {
    bool mbUseStack = false;
    bool mbShowAdaptiveTiling = false;
    float mfAdaptiveThreshold = 0; // the change of a pixel below which a tile counts as done
    int32_t mnAdaptiveBudget = 0;  // passes that a tile may take
};

// What a context counts. There is room for more.
enum RENDER_STAT {
    STAT_CAMERA_RAYS,
    STAT_FURTHER_RAYS,  // each asked for its nearest hit
    STAT_BLOCKED_TESTS, // rays that asked for any hit
    STAT_COUNT = 64
};

// The working state of one render thread: what it traces against, and its random numbers. Shading
// code hands it on from call to call. The calling thread prepares all contexts before the workers
// start; from then on each belongs to its worker alone.
// What it points at belongs to the scene, and isn't counted.
class alignas(64) RenderContext : public LibraryAllocated {
public:
    // The renderer's sample generators, which all contexts share.
    void setIntegrators(const ProgressiveIntegrator2D* const integrators[5]) {
        std::copy_n(integrators, 5, mpIntegrator);
    }

    // Random numbers from 0 to 1, both included.
    float nextRandom() { return mRandom.nextFloat(); }
    float2 nextRandomPair() { return {nextRandom(), nextRandom()}; }

    // A number that is spread evenly over the samples of a pixel, to decide what a path does.
    float sample1DForRay(const Ray& ray) const { return mpIntegrator[2]->sample1DForRay(ray); }

    // Where a ray begins that leaves a surface at `origin`, so that it doesn't meet it again.
    float getRayStart(const float4& origin) const;

    // Narrows the ray's interval to what is left of a clipped scene.
    void clip(Ray* ray) const;
    // Whether light comes from a place, or the clipper took the lamp away.
    bool isLampThere(const float4& place) const;

    // The nearest hit among triangles and analytic primitives goes to ray.mpHit, its distance to
    // mfTMax. Afterwards mfTMin is 0, and mfTMax 1e12 when nothing was hit.
    void traceClosest(Ray* ray) const;

    // Anything that stands in the way, or null. Afterwards the interval is 0 to 1e12.
    const Primitive* traceAny(Ray* ray) const;

    // What a ray sees behind the scene: the first background. Once it was mirrored, its own, or
    // else the second one raw.
    Sky skyOf(const Ray& ray) const;

    // Traces a fresh ray and shades what it hits, or else the sky: the result is ray->mShaded.
    // Returns whether a surface was hit.
    bool traceAndShade(Ray* ray, const Sky& sky);
    bool traceAndShade(Ray* ray) { return traceAndShade(ray, skyOf(*ray)); }

    // The same for a ray that passes everything.
    static void shadeSky(Ray* ray, const Sky& sky);

    // What a ray would see without the surface that it hit, at that place. Of a shadow catcher it
    // passes the other sides, too.
    ShadedColor lookBehind(const Ray& ray, const float4& place);

    // What the ray would see without the scene.
    ShadedColor lookPastScene(Ray ray) const;

    // Follows a ray on through transparent surfaces, and lays what they look like over each other.
    ShadedColor traceTransmittedRay(const Ray& parent, const float4& start,
                                    const float4& direction);

    // The share of light, for each channel, that comes through what lies on the ray.
    float4Result traceTransparentShadowRay(Ray shadowRay);

    // Whether anything opaque or transparent lies on the ray.
    bool traceShadowRay(Ray* ray) const;

    // How much of the third background a point sees along the ray. False when that background gives
    // no light.
    bool traceBackgroundVisibility(const Ray& ray, float4* out);
    bool backgroundContributes() const;

    // Light from other surfaces, estimated with one ray: diffuse, and in a highlight around the
    // mirror direction. `fast` takes the background's word for it; without `skipOcclusionTest` a
    // ray that escapes brings nothing.
    float4Result gatherDiffuseInterreflection(const Ray& ray, const float4& point,
                                              const float4& normal, bool fast,
                                              bool skipOcclusionTest);
    float4Result gatherPhongReflection(const Ray& ray, const float4& origin, const float4& normal,
                                       const float4& mirror, float exponent,
                                       bool skipOcclusionTest);

    // The mean over a grid of directions.
    float4 gatherIrradiance(const Ray& ray, uint32_t strata, const float4& point,
                            const float4& normal);
    float4 gatherIrradianceStratified(const Ray& ray, int32_t azimuthStrata, int32_t polarStrata,
                                      const float4& point, const float4& normal);

    // The scene.
    const Camera* mpCamera = nullptr;
    const RayQueryTree* mpRayQuery = nullptr;             // null without geometry
    std::span<const TransformedGeometry* const> mVolumes; // meshes that hold smoke or fog
    const PrimitiveSet* mpPrimitives = nullptr;
    const BackgroundShader* mpBackground[3] = {};
    const GroundPlane* mpGround = nullptr; // null without one
    const Clipper* mpClipper = nullptr;    // null while clipping is off
    bool mbClipsOnlyView = false;          // and not shadows, reflections and light
    bool mbBackfaceCulling = false;
    bool mbHasOneSidedFaces = false;
    float mfEpsilon = 1e-5f; // see getRayStart
    double mdEpsilon2 = 1e-5;

    // The frame. The image position is where the region's first pixel lies in the framebuffer.
    Framebuffer* mpFramebuffer = nullptr;
    int32_t mnImageX = 0, mnImageY = 0;
    IRect2D mRegion; // in the frame
    int32_t mnRegionTilesX = 0, mnRegionTilesY = 0;
    RenderSettings mSettings;

    // Since the frame was prepared. Queries count themselves, which changes no answer.
    mutable uint32_t mStats[STAT_COUNT] = {};

    std::atomic<bool> mbAbort = false; // set by the calling thread to end the render

    // Generators: 0 directions of diffuse gathers, 1 of glossy ones, 2 whether a path goes on, 3
    // the samples of a pixel.
    const ProgressiveIntegrator2D* mpIntegrator[5] = {};

    IOROrderedList mIORList;   // of the ray being shaded
    bool mbLooksAgain = false; // a surface on the path is being shaded for the second time
    MersenneTwister mRandom;

private:
    // Follows a fresh ray through marks and what catches shadows unseen, and perhaps through glass.
    ShadedColor traceOnwards(Ray ray, bool passesGlass);
};

} // namespace ZYN
