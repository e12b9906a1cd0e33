// One ray and what it sees. The operations differ in the background that answers a miss.
#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/ray/ShadeHit.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {

bool RenderContext::traceAndShade(Ray* ray, const BackgroundShader* background) {
    ray->mfTMin = getRayStart(ray->mOrigin);
    clip(ray);
    traceClosest(ray);
    if (!ray->mpHit) {
        ray->mShaded = background ? background->shadeDirection(*ray) : ShadedColor();
        return false;
    }
    ray->mpSkip = ray->mpHit; // rays that go on from here must not meet the surface again
    ShadeHitPrimitive(*ray->mpHit, *ray, *this);
    return true;
}

bool RenderContext::traceAndShadeFirstBackground(Ray* ray) {
    return traceAndShade(ray, mpBackground[0]);
}

bool RenderContext::traceAndShadeSecondary(Ray* ray, const BackgroundShader* background) {
    if (background) return traceAndShade(ray, background);
    ray->mbRawBackground = true;
    const bool hit = traceAndShade(ray, mpBackground[1]);
    ray->mbRawBackground = false;
    return hit;
}

bool RenderContext::traceRay(Ray* ray) { return traceAndShade(ray, mpBackground[2]); }

void RenderContext::traceChildRay(const Ray& parent, Ray* child) {
    if (parent.getCounter(COUNT_REFLECTION) == 0) {
        traceAndShadeFirstBackground(child);
        return;
    }
    child->incrementCounter(COUNT_REFLECTION);
    traceAndShadeSecondary(child, parent.mpBackground);
}

ShadedColor RenderContext::lookPastScene(Ray ray) const {
    // The surroundings are lights: what gathers light from other surfaces has theirs already. The
    // ground mirrors none.
    if (ray.getKind() != RAY_SEES || ray.getCounter(COUNT_DIFFUSE) > 0 || ray.mnInGround) return {};
    if (ray.getCounter(COUNT_REFLECTION) == 0)
        return mpBackground[0] ? mpBackground[0]->shadeDirection(ray) : ShadedColor();
    ray.mbRawBackground = !ray.mpBackground;
    shadeBackground(&ray, ray.mpBackground);
    return ray.mShaded;
}

void RenderContext::shadeBackground(Ray* ray, const BackgroundShader* background) const {
    if (!background) background = mpBackground[1];
    ray->mShaded = background ? background->shadeDirection(*ray) : ShadedColor();
}

} // namespace ZYN
