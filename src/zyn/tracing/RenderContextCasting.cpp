// One ray and what it sees: a surface, or the sky.
#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/ray/ShadeHit.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {

bool Sky::mayHaveSun() const {
    return mpBackground && mpBackground->supportsImportanceSampling() &&
           !mpBackground->isConstant();
}

float4 Sky::limit(const Ray& ray, const float4& light) const {
    return ray.isScattered() && mayHaveSun() ? ray.limitSource(light) : light;
}

Sky RenderContext::skyOf(const Ray& ray) const {
    if (ray.getCounter(COUNT_REFLECTION) == 0) return Sky(mpBackground[0]);
    if (ray.mpBackground) return Sky(ray.mpBackground);
    return Sky(mpBackground[1], true);
}

void RenderContext::shadeSky(Ray* ray, const Sky& sky) {
    ray->mbRawBackground = sky.mbRaw;
    ray->mShaded = sky.mpBackground ? sky.mpBackground->shadeDirection(*ray) : ShadedColor();
    ray->mShaded.mColor = sky.limit(*ray, ray->mShaded.mColor);
    ray->mbRawBackground = false;
}

bool RenderContext::traceAndShade(Ray* ray, const Sky& sky) {
    ray->mfTMin = getRayStart(ray->mOrigin);
    clip(ray);
    traceClosest(ray);
    if (!ray->mpHit) {
        shadeSky(ray, sky);
        return false;
    }
    ray->mpSkip = ray->mpHit; // rays that go on from here must not meet the surface again
    ShadeHitPrimitive(*ray->mpHit, *ray, *this);
    return true;
}

ShadedColor RenderContext::lookPastScene(Ray ray) const {
    // The surroundings are lights: what gathers light from other surfaces has theirs already. The
    // ground mirrors none.
    if (ray.getKind() != RAY_SEES || ray.getCounter(COUNT_DIFFUSE) > 0 || ray.mnInGround) return {};
    shadeSky(&ray, skyOf(ray));
    return ray.mShaded;
}

} // namespace ZYN
