#pragma once

#include "zyn/lighting/MaterialBRDF.h"

namespace ZYN {

class PhongBRDF : public MaterialBRDF {
public:
    float4 mDiffuse = {1, 1, 1, 1};
    float4 mSpecular = {0.2f, 0.2f, 0.2f, 1};
    float4 mAmbient = {0.1f, 0.1f, 0.1f, 0};
    float4 mEmissive = {0, 0, 0, 0};
    float mfShininess = 25;
    float mfCutoff = 0.75857758f; // 0.001^(1/25): no highlight below this cosine

    float4 evaluateAmbient() const override { return mEmissive + mAmbient * mDiffuse; }
    float4 illuminate(const Light& light, float u, float v, const ShadingPoint& point,
                      const LightTerms& terms) const override;
    float4Result evaluate(const float4& normal, const float4& view, const float4& toLight,
                          const float4& color) const override;
    float4 reflectDiffuse(const float4& light) const override { return mDiffuse * light; }
};

} // namespace ZYN
