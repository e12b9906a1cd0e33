// Reflections, and light from other surfaces.
//
// A material with its own environment image reflects that. Others reflect the scene if
// "TrueReflections" is set, and otherwise only the scene's background.
#include <algorithm>

#include "zyn/lighting/Light.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"
#include "zyn/shaders/uber/RoughSurface.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

constexpr uint32_t kMaxReflections = 2;  // on a path before a traced one
constexpr int kEnvironmentOnlyDepth = 2; // from here on the image is all that is mirrored

// Weaker reflections are neither looked up nor traced.
constexpr float kWeakestMirror = 0.0002f;
constexpr double kWeakestTracedMirror = 0.001;

// Reflected rays this close to the face might hit its neighbours.
constexpr float kGrazing = 0.01f;

// Each pane on the way both mirrors and lets through, and each of these paths meets the next one.
// So panes mirror only some of those that met many panes and mirrors, and these count the more.
float mirrorChance(const Ray& ray) {
    constexpr float kFewMeetings = 3;
    const uint32_t meetings = ray.getCounter(COUNT_TRANSMISSION) * ray.getCounter(COUNT_REFLECTION);
    return kFewMeetings / std::max(static_cast<float>(meetings), kFewMeetings);
}

float largest(const float4& color) { return std::max({color.x, color.y, color.z}); }

float4 mirrorDirection(const ShadingFrame& frame) {
    const HitAttributes& hit = frame.mHit;
    float4 normal = frame.mNormal;
    if (hit.mpGeometry)
        hit.mpGeometry->correctShadingNormal(hit.mnFace, hit.mBarycentric, frame.mbBackfacing,
                                             frame.mView, &normal);
    return reflect(frame.mView, normal);
}

// The start of a reflected ray: on the surface, or lifted along `lift` if it runs along or into the
// face.
float4 mirrorOrigin(const ShadingFrame& frame, const float4& direction, const float4& lift,
                    ShadowOrigin* origin) {
    if (frame.mbPerturbed || Dot4(direction, frame.mHit.mGeometricNormal) > kGrazing)
        return frame.mPosition;
    if (!origin->mbValid) {
        origin->mPosition += lift * frame.mHit.getSmoothSurfaceOffset(frame.mbBackfacing);
        origin->mbValid = true;
    }
    return origin->mPosition;
}

} // namespace

float4Result QuillmereUberShader::addReflection(const ShadingFrame& frame, ShadowOrigin* origin,
                                                bool weightOnly) const {
    const Ray& ray = frame.mRay;
    RenderContext& context = frame.mContext;
    if (mEnvironmentMap) {
        const float4 direction = mirrorDirection(frame);
        const float4 start = mirrorOrigin(frame, direction, frame.mNormal, origin);
        float4 reflectivity = getReflectivity(frame);
        if (mReflectionMap) reflectivity.w = 1;
        return (traceReflection(frame, direction, start) +
                gatherMirroredSun(frame, Sky(mpActiveEnvironment), mirrorsSceneToo(ray))) *
               reflectivity;
    }

    const bool traced = mbTrueReflections && ray.getCounter(COUNT_REFLECTION) <= kMaxReflections;
    weightOnly = weightOnly && traced;
    const float4 reflectivity = getReflectivity(frame);
    const float strength = largest(reflectivity);
    if (frame.diffuseDepth() != 0 || !(strength > kWeakestMirror)) return float4(0.0f);
    if (traced && !(weightOnly || strength > kWeakestTracedMirror)) return float4(0.0f);

    const float4 direction = mirrorDirection(frame);
    const float4& lift = traced ? frame.mGeometricNormal : frame.mNormal;
    Ray mirrored = frame.makeRay(mirrorOrigin(frame, direction, lift, origin), direction,
                                 weightOnly ? ray.mfWeight : ray.mfWeight * strength);
    mirrored.mpBackground = nullptr; // not that of a mirror before
    if (weightOnly) {
        ++mirrored.mnInGround;
        context.traceAndShade(&mirrored, kNoSky);
        return mirrored.mShaded.toRGBA() * float4(1, 1, 1, strength);
    }

    mirrored.incrementCounter(COUNT_REFLECTION);
    const float chance = traced && isTransparent() ? mirrorChance(ray) : 1;
    if (chance < 1 && !(context.nextRandom() < chance)) return float4(0.0f);
    // The last mirror of a row shows the same sky as the others.
    const Sky sky = mbTrueReflections ? context.skyOf(mirrored) : Sky(context.mpBackground[1]);
    if (traced)
        context.traceAndShade(&mirrored, sky);
    else
        context.shadeSky(&mirrored, sky);
    mirrored.mShaded.mColor *= mirrored.mShaded.mOpacity;
    return (mirrored.mShaded.toRGBA() + gatherMirroredSun(frame, sky, traced)) * reflectivity *
           (1 / chance);
}

bool QuillmereUberShader::mirrorsSceneToo(const Ray& ray) const {
    return mbTrueReflections && ray.mnDepth < kEnvironmentOnlyDepth;
}

// A reflected ray that leaves the scene sees the image too, not a background.
float4 QuillmereUberShader::traceReflection(const ShadingFrame& frame, const float4& direction,
                                            const float4& origin) const {
    Ray mirrored = frame.makeRay(origin, direction, frame.mRay.mfWeight);
    mirrored.incrementCounter(COUNT_REFLECTION);
    mirrored.mpBackground = mpActiveEnvironment;
    if (mirrorsSceneToo(frame.mRay) && frame.mContext.traceAndShade(&mirrored, kNoSky))
        return mirrored.mShaded.toRGBA();
    const float4 image =
        lookupEnvironment(direction, frame.footprint(), float4(1.0f), frame.filter());
    return Sky(mpActiveEnvironment).limit(mirrored, image);
}

float4 QuillmereUberShader::lookupEnvironment(const float4& direction, float footprint,
                                              const float4& color, TEXEL_FILTER filter) const {
    return ZYN::lookupEnvironment(*mEnvironmentMap.mpTexture, mEnvironmentTransform,
                                  mEnvironmentMap.mScale, mEnvironmentMap.mOffset, direction,
                                  footprint, color, filter);
}

float4 QuillmereUberShader::getReflectivity(const ShadingFrame& frame) const {
    if (!mReflectionMap) return mReflection;
    return sampleReflection(frame.mHit.texCoord(), frame.footprint(), frame.filter());
}

float4Result QuillmereUberShader::addInterreflection(const ShadingFrame& frame,
                                                     const PhongBRDF& brdf, bool skipDiffuseTest,
                                                     bool skipGlossyTest) const {
    float4 sum(0.0f);
    if (mbDiffuseInterreflection && !isBlack(brdf.mDiffuse))
        sum += brdf.mDiffuse * frame.mContext.gatherDiffuseInterreflection(
                                   frame.mRay, frame.mPosition, frame.mNormal,
                                   mbFastDiffuseInterreflection, skipDiffuseTest);
    if (!mbPhongInterreflection || isBlack(brdf.mSpecular)) return sum;

    float4 origin = frame.mPosition;
    if (!frame.mbPerturbed)
        origin += frame.mPlainNormal * frame.mHit.getSmoothSurfaceOffset(frame.mbBackfacing);
    return sum + brdf.mSpecular * frame.mContext.gatherPhongReflection(
                                      frame.mRay, origin, frame.mNormal,
                                      reflect(frame.mView, frame.mNormal), brdf.mfShininess,
                                      skipGlossyTest && mbGlossyFlag);
}

} // namespace ZYN
