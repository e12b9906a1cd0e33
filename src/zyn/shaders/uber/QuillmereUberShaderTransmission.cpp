// What is seen through the surface.
#include <algorithm>
#include <cmath>

#include "zyn/geometry/Geometry.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/ray/PreShader.h"
#include "zyn/ray/Primitive.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"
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

// Restores the media around a path, so that the next ray from the same surface starts with the same
// ones: a path may end inside an object.
class MediaScope {
public:
    explicit MediaScope(IOROrderedList* media) : mpMedia(media), mSaved(*media) {}
    ~MediaScope() { *mpMedia = mSaved; }

private:
    IOROrderedList* const mpMedia;
    const IOROrderedList mSaved;
};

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

// The view of a ray that continues behind the surface, or inside it.
float4 lookThrough(const ShadingFrame& frame, const float4& direction, float weight) {
    Ray child(frame.mRay, frame.mHit.mPosition, direction, weight);
    child.incrementCounter(COUNT_TRANSMISSION);
    frame.mContext.traceChildRay(frame.mRay, &child);
    return child.mShaded.toRGBA();
}

} // namespace

ShadedColor QuillmereUberShader::addTransmission(const ShadedColor& surface,
                                                 const ShadingFrame& frame, bool transparent,
                                                 const float4& opacity) const {
    const Ray& ray = frame.mRay;
    const auto straightOn = [&] {
        return frame.mContext.traceTransmittedRay(ray, frame.mHit.mPosition, -frame.mView);
    };
    ShadedColor front = surface;
    if (frame.diffuseDepth() == 0) {
        if (ray.mnDepth >= kMostSeenThrough) return ShadedColor::over(front, straightOn());
        front.mOpacity = {opacity.x, opacity.y, opacity.z, 0};
        if (ray.getCounter(COUNT_TRANSMISSION) > kMaxTransmissions)
            return ShadedColor::over(
                front, ShadedColor::fromRGBA(lookThrough(frame, -frame.mView, ray.mfWeight)));
        front = ShadedColor::over(front, ShadedColor::fromRGBA(traceTransmission(frame)));
        front.mbDispersive = mfDispersion > 0;
        return front;
    }

    front.mOpacity = {1, 1, 1, 0};
    const Geometry* geometry = sourceGeometry(ray);
    if (!transparent && !(geometry && geometry->getUserScalar() > 0)) return front;
    if (transparent) front.mOpacity = {opacity.x, opacity.y, opacity.z, 0};
    return ShadedColor::over(front, straightOn());
}

float4 QuillmereUberShader::traceTransmission(const ShadingFrame& frame) const {
    const Ray& ray = frame.mRay;
    RenderContext& context = frame.mContext;
    const float4 onwards = -frame.mView;
    if (!(std::fabs(mfIOR) > 1) || !mbTrueRefractions)
        return lookThrough(frame, onwards, ray.mfWeight);

    IOROrderedList& media = context.mIORList;
    const MediaScope scope(&media);
    media.SetCurrentObject(bodyOf(ray));
    const float inside = mfDispersion * ray.mfDispersionSample * 0.5f + mfIOR;
    const bool leaving = frame.mbBackfacing;
    if (leaving) media.pop();
    const float outside = media.currentIOR();
    const float from = leaving ? inside : outside, to = leaving ? outside : inside;

    const float4 mirrored = reflect(frame.mView, frame.mNormal);
    float4 refracted = onwards;
    if (!refract(&refracted, frame.mNormal, from, to)) {
        if (ray.getCounter(COUNT_TRANSMISSION) >= kMaxInternalReflections)
            return lookThrough(frame, onwards, ray.mfWeight);
        if (leaving) media.push(inside);
        return lookThrough(frame, mirrored, ray.mfWeight);
    }

    const bool firstSurface =
        ray.getCounter(COUNT_TRANSMISSION) == 0 && ray.getCounter(COUNT_REFLECTION) == 0;
    if (mReflectionMap || !firstSurface) {
        if (!leaving) media.push(inside);
        return lookThrough(frame, refracted, ray.mfWeight);
    }

    // Only the surface that the camera sees is worth two rays.
    const double share = fresnelReflectance(onwards, refracted, frame.mNormal, from, to);
    const IOROrderedList outsideMedia = media;
    if (leaving) media.push(inside);
    Ray mirror(ray, frame.mHit.mPosition, mirrored, static_cast<float>(share));
    mirror.incrementCounter(COUNT_REFLECTION);
    context.traceAndShadeSecondary(&mirror, mpActiveEnvironment);

    media = outsideMedia;
    if (!leaving) media.push(inside);
    const auto rest = static_cast<float>(1 - share);
    const float4 behind = lookThrough(frame, refracted, rest);
    const float4 color = mirror.mShaded.mColor * static_cast<float>(share) + behind * rest;
    return {color.x, color.y, color.z, behind.w};
}

} // namespace ZYN
