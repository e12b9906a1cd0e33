// What is seen through the surface.
#include <algorithm>
#include <cmath>

#include "base/QelTemporarily.h"
#include "zyn/geometry/Geometry.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/ray/PreShader.h"
#include "zyn/ray/Primitive.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"
#include "zyn/shaders/uber/RoughSurface.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

// After this many internal reflections, light leaves the object in a straight line.
constexpr uint32_t kMaxInternalReflections = 5;

const Geometry* sourceGeometry(const Ray& ray) {
    return ray.mpHit && ray.mpHit->mpPreShader ? ray.mpHit->mpPreShader->mpSourceGeometry : nullptr;
}

// What a refracted ray enters or leaves. All instances of a mesh are one body; a ball or a tube is
// one by itself.
const void* bodyOf(const Ray& ray) {
    const Geometry* geometry = sourceGeometry(ray);
    return geometry ? static_cast<const void*>(geometry) : ray.mpHit;
}

// The fraction of unpolarised light that the boundary between two media reflects.
double fresnelReflectance(const float4& incoming, const float4& refracted, const float4& normal,
                          double from, double to) {
    const double in = std::fabs(Dot4(incoming, normal)), out = std::fabs(Dot4(refracted, normal));
    const double both = in * out, squares = in * in + out * out;
    const double difference = in * in - out * out;
    const double indices = from * to, indexDifference = from * from - to * to;
    const double mirrored = indexDifference * indexDifference * both * both +
                            difference * difference * indices * indices;
    const double sum = squares * indices + (from * from + to * to) * both;
    const double all = sum * sum;
    return all < 1e-6 && mirrored < 1e-6 ? 1 : std::min(mirrored / all, 1.0);
}

// Traces a ray that continues behind the surface, or inside it.
float4 lookOnwards(RenderContext& context, Ray* ray) {
    ray->incrementCounter(COUNT_TRANSMISSION);
    // Mirror images are worth fewer surfaces.
    if (ray->getCounter(COUNT_REFLECTION) > 0) ray->incrementCounter(COUNT_REFLECTION);
    context.traceAndShade(ray);
    return ray->mShaded.toRGBA();
}

// The same for a ray that the surface refracts, `ratio` being the index that it comes from divided
// by that behind.
float4 lookThroughGlass(const ShadingFrame& frame, const float4& refracted, float ratio,
                        float weight) {
    Ray ray = frame.makeRay(frame.mHit.mPosition, refracted, weight);
    const float4 seen = lookOnwards(frame.mContext, &ray);
    // The far side of a body sees to the light that leaves it.
    const bool isInside = ray.mpHit && bodyOf(ray) == bodyOf(frame.mRay);
    if (isInside || !(frame.mfRoughness > 0)) return seen;

    float4 axis = -frame.mView;
    if (!refract(&axis, frame.mMeanNormal, ratio, 1)) axis = refracted;
    const float bend = Dot4(axis, frame.mMeanNormal) + ratio * Dot4(frame.mView, frame.mMeanNormal);
    return seen + gatherSunThroughGlass(frame, frame.mContext.skyOf(ray), axis,
                                        frame.mfRoughness / 2 * std::fabs(bend));
}

// The mirror image lies over what is behind the surface. It covers only as much as it shines, so
// that it is seen before nothing as well, and never darkens what lies there.
float4 layMirrorImage(const float4& mirrored, const float4& behind, float share) {
    const float4 image = mirrored * share;
    const float covered = std::min(std::max({image.x, image.y, image.z}), 1.0f);
    const float alpha = covered + (1 - covered) * behind.w;
    if (!(alpha > 0)) return float4(0.0f);
    const float4 sum = (image + behind * (behind.w * (1 - share))) / float4(alpha);
    return {sum.x, sum.y, sum.z, alpha};
}

} // namespace

ShadedColor QuillmereUberShader::addTransmission(const ShadedColor& surface,
                                                 const ShadingFrame& frame, bool transparent,
                                                 const float4& opacity) const {
    const Ray& ray = frame.mRay;
    const bool gathers = frame.diffuseDepth() > 0;
    ShadedColor front = surface;
    front.mOpacity = {opacity.x, opacity.y, opacity.z, 0};
    if (gathers && !transparent) front.mOpacity = {1, 1, 1, 0};
    if (ray.mbOnlySurface || front.isOpaque()) return front;

    if (gathers || ray.getCounter(COUNT_TRANSMISSION) > kMaxTransmissions)
        return ShadedColor::over(
            front, frame.mContext.traceTransmittedRay(ray, frame.mHit.mPosition, -frame.mView));
    front = ShadedColor::over(front, ShadedColor::fromRGBA(traceTransmission(frame)));
    front.mbDispersive = mfDispersion > 0;
    return front;
}

float4 QuillmereUberShader::traceTransmission(const ShadingFrame& frame) const {
    const Ray& ray = frame.mRay;
    RenderContext& context = frame.mContext;
    const float4 onwards = -frame.mView, &position = frame.mHit.mPosition;
    if (!bendsLight()) {
        Ray straight(ray, position, onwards);
        return lookOnwards(context, &straight);
    }

    IOROrderedList& media = context.mIORList;
    // The next ray from the same surface starts in the same media: a path may end inside an object.
    const QelTemporarily scope(media);
    media.SetCurrentObject(bodyOf(ray));
    const float inside = mfDispersion * ray.mfDispersionSample * 0.5f + mfIOR;
    const bool leaving = frame.mbBackfacing;
    if (leaving) media.pop();
    const float outside = media.currentIOR();
    const float from = leaving ? inside : outside, to = leaving ? outside : inside;

    const float4 mirrored = reflect(frame.mView, frame.mNormal);
    float4 refracted = onwards;
    if (!refract(&refracted, frame.mNormal, from, to)) {
        const bool isLast = ray.getCounter(COUNT_TRANSMISSION) >= kMaxInternalReflections;
        if (leaving && !isLast) media.push(inside);
        Ray thrownBack = frame.makeRay(position, isLast ? onwards : mirrored, ray.mfWeight);
        return lookOnwards(context, &thrownBack);
    }

    const bool firstSurface =
        ray.getCounter(COUNT_TRANSMISSION) == 0 && ray.getCounter(COUNT_REFLECTION) == 0;
    if (mReflectionMap || !firstSurface) {
        if (!leaving) media.push(inside);
        return lookThroughGlass(frame, refracted, from / to, ray.mfWeight);
    }

    // Only the surface that the camera sees is worth two rays.
    const double share = fresnelReflectance(onwards, refracted, frame.mNormal, from, to);
    const IOROrderedList outsideMedia = media;
    if (leaving) media.push(inside);
    Ray mirror = frame.makeRay(position, mirrored, static_cast<float>(share));
    mirror.incrementCounter(COUNT_REFLECTION);
    mirror.mpBackground = mpActiveEnvironment;
    context.traceAndShade(&mirror);

    media = outsideMedia;
    if (!leaving) media.push(inside);
    const auto rest = static_cast<float>(1 - share);
    const float4 behind = lookThroughGlass(frame, refracted, from / to, rest);
    const float4 image = mirror.mShaded.mColor * mirror.mShaded.mOpacity +
                         gatherMirroredSun(frame, context.skyOf(mirror), true);
    return layMirrorImage(image, behind, static_cast<float>(share));
}

} // namespace ZYN
