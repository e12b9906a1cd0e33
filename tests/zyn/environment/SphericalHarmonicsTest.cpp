#include <gtest/gtest.h>

#include "../PaintedMap.h"
#include "zyn/samplers/environment/SphericalHarmonics9.h"

namespace {

using namespace ZYN;

TEST(SphericalHarmonics, OneLightFromAbove) {
    SphericalHarmonics9 light;
    EXPECT_EQ(light.evaluateIrradiance({0, 0, 1, 0}).x, 0);
    light.addSample(float4(1.0f), {0, 0, 1, 0}, 1);
    const float expected =
        (0.743125f - 0.247708f) * 2 * 0.315392f + 0.886227f * 0.282095f + 1.023328f * 0.488603f;
    EXPECT_NEAR(light.evaluateIrradiance({0, 0, 1, 0}).w, expected, 1e-5);
}

// A matt surface under smooth light: the exact answer is the integral over its hemisphere. For
// light that is a linear function of the direction, nine terms give it exactly.
TEST(SphericalHarmonics, MatrixAndCoefficientsAgreeWithTheIntegral) {
    SphericalHarmonics9 light;
    constexpr int kWidth = 256, kHeight = 128;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            const float4 d = MapDirection((x + 0.5f) / kWidth, (y + 0.5f) / kHeight);
            const float solidAngle = 2 * float(M_PI * M_PI) * std::hypot(d.x, d.z);
            light.addSample({1 + d.x, 1 + d.y, 1 - d.z, 5}, d, solidAngle / (kWidth * kHeight));
        }
    EXPECT_EQ(light.evaluateIrradianceMatrix({1, 0, 0, 0}).x, 0); // not built yet
    light.buildIrradianceMatrix();

    for (const float4& n :
         {float4(1, 0, 0, 0), float4(0, -1, 0, 0), float4(0.48f, 0.6f, 0.64f, 0)}) {
        const float4 direct = light.evaluateIrradiance(n), fast = light.evaluateIrradianceMatrix(n);
        const float exact[] = {1 + n.x * 2 / 3, 1 + n.y * 2 / 3, 1 - n.z * 2 / 3};
        for (int i = 0; i < 3; ++i) {
            EXPECT_NEAR(direct[i], exact[i] * M_PI, 0.01);
            EXPECT_NEAR(fast[i], direct[i], 1e-4);
        }
        EXPECT_EQ(fast.w, 1);
    }
    light.clear();
    EXPECT_EQ(light.evaluateIrradiance({1, 0, 0, 0}).x, 0);
    EXPECT_GT(light.evaluateIrradianceMatrix({1, 0, 0, 0}).x, 0);
}

} // namespace
