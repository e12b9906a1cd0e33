#include "zyn/ray/ShadeHit.h"

#include "zyn/core/Trace.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/PreShader.h"
#include "zyn/ray/Primitive.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/Shader.h"
#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {
namespace {

const float4 kMissingShader(0, 1, 0, 1);

// Rays that continue from this hit need to know the volumes around them.
void noteVolume(const HitAttributes& hit, Ray* ray) {
    if (!hit.mpGeometry || !hit.mpGeometry->getGeometryUserRef()) return;
    const bool enters = Dot4(ray->mDirection, hit.mGeometricNormal) < 0;
    (enters ? ray->mpEntered : ray->mpLeft) = hit.mpGeometry;
}

} // namespace

void ShadeHitPrimitive(const Primitive& hit, Ray& ray, RenderContext& context) {
    const PreShader* preShader = hit.mpPreShader;
    if (!preShader || !preShader->mpShader) {
        ray.mShaded.setFromRGBA(kMissingShader);
        return;
    }
    ShadeHitWithPreShader(*preShader, hit.mIndex, ray, context);
}

void ShadeHitWithPreShader(const PreShader& preShader, uint32_t face, Ray& ray,
                           RenderContext& context) {
    ray.mBarycentric.x = 1 - (ray.mBarycentric.y + ray.mBarycentric.z);
    HitAttributes surface;
    preShader.preShade(face, ray.mBarycentric, ray.hitPoint(), &surface);
    if (ray.getKind() != RAY_SHADOW) noteVolume(surface, &ray);
    ray.mShaded = preShader.mpShader->shade(ray, surface, context);
}

float4 GetEmissiveColorAt(const PreShader& preShader, uint32_t face, float2 uv, float footprint,
                          const float4& hitPoint, RenderContext& context) {
    HitAttributes hit;
    preShader.preShade(face, {uv.x, uv.y, 1 - (uv.x + uv.y), 0}, hitPoint, &hit);
    if (!ZYN_QEL_ASSERT(preShader.mpShader, "The face has no shader")) return float4(0.0f);
    return preShader.mpShader->getEmission(hit.texCoord(), footprint, hit, context);
}

} // namespace ZYN
