// Rays that go on through transparent surfaces: what is seen behind them, and the light that still
// gets through.
#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/geometry/Geometry.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/PreShader.h"
#include "zyn/ray/Primitive.h"
#include "zyn/ray/ShadeHit.h"
#include "zyn/ray/Shader.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

// Ends a ray between surfaces that lie so close together that it can't get past them.
constexpr int kMaxSteps = 10000;

// Nothing behind so much opacity makes a difference.
constexpr double kCovered = 0.99;

// A shadow ray that is left with less has arrived.
constexpr float kShortestShadow = 1e-12f;

const Shader* shaderOf(const Primitive& hit) {
    return hit.mpPreShader ? hit.mpPreShader->mpShader : nullptr;
}
bool isTransparent(const Primitive& hit) { return shaderOf(hit) && shaderOf(hit)->isTransparent(); }
bool isMark(const Primitive& hit) { return shaderOf(hit) && shaderOf(hit)->isMark(); }

const TransformedGeometry* placedOf(const Primitive& hit) {
    return hit.mpPreShader ? hit.mpPreShader->mpPlaced : nullptr;
}

// Asks the mesh: clients may change this flag after the primitives were made.
bool isRendered(const Primitive& hit) {
    const TransformedGeometry* mesh = placedOf(hit);
    return !mesh || !(mesh->getFaceFlags(hit.mIndex) & FACE_NOT_RENDERED);
}

// How much of a surface the client lets secondary rays see: 1 for all of it.
float visibleShare(const Primitive& hit) {
    const Geometry* geometry = hit.mpPreShader ? hit.mpPreShader->mpSourceGeometry : nullptr;
    return geometry ? 1 - geometry->getUserScalar() : 1;
}

// Whether no light gets through.
bool isSolid(const Primitive& hit) { return !isTransparent(hit) && !(visibleShare(hit) < 1); }

} // namespace

ShadedColor RenderContext::traceTransmittedRay(const Ray& parent, const float4& start,
                                               const float4& direction) {
    return traceOnwards(Ray(parent, start, direction), true);
}

ShadedColor RenderContext::lookBehind(const Ray& ray, const float4& place) {
    return traceOnwards(Ray(ray, place, -ray.viewVector()), false);
}

// Each surface adds itself alone. One that also looked behind it would soon be too deep for a tree
// full of leaves.
ShadedColor RenderContext::traceOnwards(Ray ray, bool passesGlass) {
    const bool gathers = ray.getCounter(COUNT_DIFFUSE) != 0;
    MeshSet passed; // catchers, of which no further side is seen
    if (ray.mpSkip && ray.mpSkip->mFlags & FACE_SHADOW_CATCHER)
        passed.insert(placedOf(*ray.mpSkip));
    ShadedColor seen;
    for (int step = 0; step < kMaxSteps && seen.meanOpacity() < kCovered; ++step, ray.goOn()) {
        ray.mfTMin = getRayStart(ray.mOrigin);
        clip(&ray);
        traceClosest(&ray);
        if (!ray.mpHit || !isRendered(*ray.mpHit)) {
            // The surroundings are lights: what gathers light from other surfaces has theirs
            // already.
            const bool isDark = gathers && passesGlass;
            return ShadedColor::over(
                seen, isDark ? ShadedColor(float4(0.0f), {1, 1, 1, 0}) : lookPastScene(ray));
        }
        const Primitive& hit = *ray.mpHit;
        const TransformedGeometry* const mesh = placedOf(hit);
        const bool catches = hit.mFlags & FACE_SHADOW_CATCHER, marks = isMark(hit);
        if (gathers && (catches || marks)) continue;
        if (catches && passed.contains(mesh)) continue;
        if (catches) passed.insert(mesh);

        ray.mpSkip = &hit;
        ray.mbOnlySurface = catches || marks || (passesGlass && isTransparent(hit));
        ShadeHitPrimitive(hit, ray, *this);
        const float share = gathers && passesGlass ? visibleShare(hit) : 1;
        if (!ray.mbOnlySurface && !(share < 1)) return ShadedColor::over(seen, ray.mShaded);
        ray.mShaded.mOpacity *= share;
        seen = ShadedColor::over(seen, ray.mShaded);
    }
    // Or the layers below would shine through.
    if (seen.meanOpacity() >= kCovered) seen.setOpacity(1);
    return seen;
}

float4Result RenderContext::traceTransparentShadowRay(Ray shadowRay) {
    const float4 open(1.0f), blocked(0.0f);
    const auto prepare = [this](const Primitive* left, float remaining, Ray* ray) {
        ray->mnFlags = RAY_SHADOW;
        ray->mnDepth = 1;
        ray->mpSkip = left;
        ray->mfTMin = getRayStart(ray->mOrigin);
        ray->mfTMax = remaining;
        clip(ray);
    };
    float4 transmission = open;
    float4 point = shadowRay.mOrigin;
    float remaining = shadowRay.mfTMax;
    const Primitive* left = nullptr;
    if (!mbBackfaceCulling && remaining > kShortestShadow) {
        // Mostly there is nothing, or something solid. Any hit tells, and is found sooner than the
        // nearest.
        prepare(left, remaining, &shadowRay);
        const Primitive* blocker = traceAny(&shadowRay);
        if (!blocker) return open;
        if (isSolid(*blocker)) return blocked;
    }
    for (int step = 0; step < kMaxSteps && remaining > kShortestShadow; ++step) {
        Ray ray(point, shadowRay.mDirection);
        ray.inheritSample(shadowRay);
        prepare(left, remaining, &ray);
        traceClosest(&ray);
        if (!ray.mpHit) break;

        const Primitive& hit = *ray.mpHit;
        if (isSolid(hit)) return blocked;
        ShadeHitPrimitive(hit, ray, *this);
        transmission *= ray.mShaded.shadowFilter(visibleShare(hit));
        if (isBlack(transmission)) return blocked;

        const float advance = ray.mfTMax + getRayStart(ray.hitPoint());
        remaining -= advance;
        point = ray.pointAt(advance);
        left = &hit;
    }
    return transmission;
}

bool RenderContext::traceShadowRay(Ray* ray) const {
    clip(ray);
    return traceAny(ray) != nullptr;
}

bool RenderContext::backgroundContributes() const {
    const BackgroundShader* background = mpBackground[2];
    if (!background || !background->isConstant()) return true;
    const ShadedColor& shown = background->getConstantColor();
    return !isBlack(shown.mColor) || shown.meanOpacity() != 0;
}

bool RenderContext::traceBackgroundVisibility(const Ray& ray, float4* out) {
    *out = float4(0.0f);
    if (!mpBackground[2]) return true;
    if (!backgroundContributes()) return false;
    *out = traceTransparentShadowRay(ray);
    return true;
}

} // namespace ZYN
