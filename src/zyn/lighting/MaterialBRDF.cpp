#include "zyn/lighting/MaterialBRDF.h"

#include "zyn/lighting/Light.h"

namespace ZYN {

float4 MaterialBRDF::illuminate(const Light& light, float u, float v, const ShadingPoint& point,
                                const LightTerms& terms) const {
    const LightSample sample = light.illuminate(u, v, point, 0);
    if (Dot4(sample.mDirection, point.mNormal) <= 0) return float4(0.0f);

    float4 arriving = sample.mColor;
    if (terms.mbShadows)
        arriving *= light.traceShadowRay(point, sample.mDirection, sample.mfDistance);
    const float4 reflected = evaluate(point.mNormal, point.mView, sample.mDirection, arriving);
    if (isBlack(reflected)) return reflected;
    return reflected * light.getAttenuation(point.mPosition, sample.mDirection, sample.mfDistance);
}

} // namespace ZYN
