/*
 * Projects light onto nine spherical harmonics and derives a diffuse surface's irradiance from
 * them. After clear, samples or other sets are added up; then evaluateIrradiance reads the
 * coefficients directly, or buildIrradianceMatrix prepares the matrix for
 * evaluateIrradianceMatrix. Adding doesn't update the matrix, so it has to be built again
 * afterwards.
 */
#include "zyn/samplers/environment/SphericalHarmonics9.h"

#include <algorithm>

namespace ZYN {
namespace {

// The factor of a diffuse surface for each term, times the term's own factor.
constexpr float kC1 = 0.429043f;
constexpr float kC2 = 0.511664f;
constexpr float kC3 = 0.743125f;
constexpr float kC4 = 0.886227f;
// A third of kC3, since their term is 3 * z * z - 1.
constexpr float kC5 = 0.247708f;

} // namespace

void SphericalHarmonics9::clear() { std::fill_n(mCoefficients, TERM_COUNT, float4(0.0f)); }

void SphericalHarmonics9::addSample(const float4& color, const float4& direction, float weight) {
    const float x = direction.x, y = direction.y, z = direction.z;
    const float basis[TERM_COUNT] = {
        0.282095f,
        0.488603f * y,
        0.488603f * z,
        0.488603f * x,
        1.092548f * x * y,
        1.092548f * y * z,
        0.315392f * (3 * z * z - 1),
        1.092548f * x * z,
        0.546274f * (x * x - y * y),
    };
    // With solid angles as weights, 4 pi in total, uniform light of 1 gives L[L00] = 3.545, and
    // evaluateIrradiance returns 3.545 * 0.886, about pi.
    const float4 light = color * weight;
    for (int term = 0; term < TERM_COUNT; ++term)
        mCoefficients[term] += light * basis[term];
}

void SphericalHarmonics9::add(const SphericalHarmonics9& other, float weight) {
    for (int term = 0; term < TERM_COUNT; ++term)
        mCoefficients[term] += other.mCoefficients[term] * weight;
}

float4 SphericalHarmonics9::evaluateIrradiance(const float4& normal) const {
    const float x = normal.x, y = normal.y, z = normal.z;
    const float4* L = mCoefficients;
    return L[L22] * (kC1 * (x * x - y * y)) + L[L20] * (kC3 * z * z - kC5) + L[L00] * kC4 +
           (L[L2_2] * (x * y) + L[L21] * (x * z) + L[L2_1] * (y * z)) * (2 * kC1) +
           (L[L11] * x + L[L1_1] * y + L[L10] * z) * (2 * kC2);
}

void SphericalHarmonics9::buildIrradianceMatrix() {
    const float4* L = mCoefficients;
    // Multiplied by (x, y, z, 1) from both sides, it gives the polynomial of evaluateIrradiance.
    // Entries off the diagonal count twice that way, so they lack its factor 2.
    const float4 matrix[4][4] = {
        {L[L22] * kC1, L[L2_2] * kC1, L[L21] * kC1, L[L11] * kC2},
        {L[L2_2] * kC1, L[L22] * -kC1, L[L2_1] * kC1, L[L1_1] * kC2},
        {L[L21] * kC1, L[L2_1] * kC1, L[L20] * kC3, L[L10] * kC2},
        {L[L11] * kC2, L[L1_1] * kC2, L[L10] * kC2, L[L00] * kC4 - L[L20] * kC5},
    };
    std::copy_n(&matrix[0][0], 16, &mMatrix[0][0]);
}

void SphericalHarmonics9::setIrradianceMatrix(const float red[16], const float green[16],
                                              const float blue[16]) {
    // Row or column order makes no difference to the evaluation: with the normal on both sides, a
    // transposed matrix gives the same sum.
    for (int i = 0; i < 16; ++i)
        mMatrix[i / 4][i % 4] = {red[i], green[i], blue[i], 0};
}

float4 SphericalHarmonics9::evaluateIrradianceMatrix(const float4& normal) const {
    const float n[4] = {normal.x, normal.y, normal.z, 1};
    float4 light(0.0f);
    for (int row = 0; row < 4; ++row) {
        float4 sum(0.0f);
        for (int column = 0; column < 4; ++column)
            sum += mMatrix[row][column] * n[column];
        light += sum * n[row];
    }
    // Replaces the sum of the fourth components, which evaluateIrradiance returns as it is.
    light.w = 1;
    return light;
}

} // namespace ZYN
