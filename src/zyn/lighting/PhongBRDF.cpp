#include "zyn/lighting/PhongBRDF.h"

#include "zyn/lighting/Light.h"
#include "zyn/lighting/ReflectRefract.h"

namespace ZYN {
namespace {

// The light from one place on the light source, after shadows.
float4 arrivingLight(const Light& light, const ShadingPoint& point, const LightTerms& terms,
                     const LightSample& sample) {
    if (!terms.mbShadows) return sample.mColor;
    return sample.mColor * light.traceShadowRay(point, sample.mDirection, sample.mfDistance);
}

} // namespace

// The lights already weight their samples by the cosine or the shape of the highlight, so only the
// colours are applied here.
float4 PhongBRDF::illuminate(const Light& light, float u, float v, const ShadingPoint& point,
                             const LightTerms& terms) const {
    float4 sum(0.0f);
    LightSample sample;
    if (terms.mbDiffuse && !isBlack(mDiffuse)) {
        const int count = light.getDiffuseSampleCount();
        for (int i = 0; i < count; ++i)
            if (light.getDiffuseSample(u, v, point, i, &sample))
                sum += arrivingLight(light, point, terms, sample) * mDiffuse;
    }
    if (terms.mbSpecular && !isBlack(mSpecular)) {
        const float4 axis = highlightAxis(point.mView, point.mNormal);
        const int count = light.getSpecularSampleCount();
        for (int i = 0; i < count; ++i)
            if (light.getSpecularSample(u, v, point, axis, mfShininess, i, &sample))
                sum += arrivingLight(light, point, terms, sample) * mSpecular;
    }
    return {sum.x, sum.y, sum.z, 1};
}

float4Result PhongBRDF::evaluate(const float4& normal, const float4& view, const float4& toLight,
                                 const float4& color) const {
    const float cosine = Dot4(normal, toLight);
    if (cosine < 0) return float4(0.0f);

    float4 reflected = mDiffuse * color * cosine;
    if (isBlack(mSpecular)) return reflected;
    const float highlight = Dot4(normal, normalize(toLight + view));
    if (highlight > mfCutoff) reflected += mSpecular * color * std::pow(highlight, mfShininess);
    return reflected;
}

} // namespace ZYN
