#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// The light around a point, reduced to nine numbers per channel. This is enough for the brightness
// of a diffuse surface in any direction.
//
// From Ramamoorthi and Hanrahan's "An efficient representation for irradiance environment maps":
// the light on a surface is a quadratic form of its normal.
class SphericalHarmonics9 {
public:
    void clear(); // the coefficients; the matrix stays

    // Adds light from a unit direction. The caller weights it by its solid angle.
    void addSample(const float4& color, const float4& direction, float weight);

    // Adds the same light from all directions; the weight is that of all together.
    void addUniform(const float4& color, float weight) {
        mCoefficients[L00] += color * (0.282095f * weight);
    }

    void add(const SphericalHarmonics9& other, float weight);

    // The light on a surface with this unit normal, directly from the coefficients.
    float4 evaluateIrradiance(const float4& normal) const;

    // The same from the matrix, which is faster. The matrix is built from the coefficients, or set.
    // The result has w = 1.
    void buildIrradianceMatrix();
    void setIrradianceMatrix(const float red[16], const float green[16], const float blue[16]);
    float4 evaluateIrradianceMatrix(const float4& normal) const;

private:
    // The terms of the basis, named L(degree)(order).
    enum TERM { L00, L1_1, L10, L11, L2_2, L2_1, L20, L21, L22, TERM_COUNT };

    float4 mCoefficients[TERM_COUNT] = {float4(0.0f), float4(0.0f), float4(0.0f),
                                        float4(0.0f), float4(0.0f), float4(0.0f),
                                        float4(0.0f), float4(0.0f), float4(0.0f)};
    float4 mMatrix[4][4] = {};
};

} // namespace ZYN
