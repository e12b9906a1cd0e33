#include <gtest/gtest.h>

#include <set>
#include <utility>
#include <vector>

#include "../shading/ShadingParts.h"
#include "zyn/ray/Ray.h"
#include "zyn/renderers/RenderContext.h"
#include "zyn/samplers/ProgressiveIntegrator2D.h"

namespace {

using namespace ZYN;

TEST(SamplePatterns, CountsAreReducedToRowsTimesColumns) {
    Integrator2D integrator;
    EXPECT_EQ(integrator.getSamples(), 1);
    const Ref<StraightLight> light(new StraightLight);
    const int counts[][2] = {{65, 64}, {64, 64}, {36, 36}, {32, 30}, {10, 9}, {5, 4},
                             {3, 3},   {2, 2},   {1, 1},   {0, 1},   {-5, 1}};
    for (const auto& [asked, made] : counts) {
        integrator.setSamples(asked);
        EXPECT_EQ(integrator.getSamples(), made) << asked;
        light->setSamples(asked);
        EXPECT_EQ(light->getSamples(), made) << asked;
    }
}

// Counts with and without powers of two, and one beyond what the tables hold.
class SuccessiveSamples : public testing::TestWithParam<int> {};

TEST_P(SuccessiveSamples, OfAPixelVisitEveryCellBeforeTheyRepeatOne) {
    ProgressiveIntegrator2D integrator;
    integrator.setSamples(GetParam());
    RenderContext context;
    context.mfRandomU = context.mfRandomV = 0.5f;

    const uint32_t n = integrator.getSamples();
    std::vector<std::pair<float, float>> rounds[2];
    for (uint32_t round = 0; round < 2; ++round) {
        std::set<int> intervals;
        std::set<std::pair<float, float>> cells;
        for (uint32_t index = round * n; index < (round + 1) * n; ++index) {
            intervals.insert(static_cast<int>(integrator.sample1D(7, 3, 2, index, context) * n));
            const float2 uv = integrator.sample2D(7, 3, 2, index, context);
            EXPECT_TRUE(uv.x > 0 && uv.x < 1 && uv.y > 0 && uv.y < 1);
            cells.insert({uv.x, uv.y});
            rounds[round].push_back({uv.x, uv.y});
        }
        EXPECT_EQ(cells.size(), n);
        EXPECT_GE(intervals.size(), n - 1); // a jitter of exactly 1 reaches the next interval
    }
    if (n > 4) {
        EXPECT_NE(rounds[0], rounds[1]);
    }
}

INSTANTIATE_TEST_SUITE_P(Counts, SuccessiveSamples, testing::Values(1, 2, 10, 36, 64, 5000));

TEST(SamplePatterns, DifferFromPixelToPixelAndFromBounceToBounce) {
    ProgressiveIntegrator2D integrator;
    integrator.setSamples(64);
    RenderContext context;
    const auto sequence = [&](uint32_t lane, uint32_t reflections) {
        Ray ray;
        ray.mnLane = lane;
        ray.setCounter(COUNT_REFLECTION, reflections);
        std::vector<float> places;
        for (ray.mnPass = 0; ray.mnPass < 64; ++ray.mnPass) {
            const float2 uv = integrator.sample2DForRay(ray, context);
            places.push_back(uv.x * 8 + uv.y * 64);
        }
        return places;
    };
    const auto first = sequence(0, 0);
    EXPECT_EQ(sequence(0, 0), first);
    EXPECT_NE(sequence(1, 0), first);
    EXPECT_NE(sequence(2, 0), first);
    EXPECT_NE(sequence(0, 1), first);
}

// Remembers where it was sampled.
class SampledLight : public StraightLight {
public:
    void addSampleContribution(float u, float v, const ShadingPoint&, const MaterialBRDF&,
                               const LightTerms&, float4* sum) const override {
        mSamples.push_back({u, v});
        *sum += float4(2.0f);
    }
    void addUnorientedSampleContribution(float u, float v, const ShadingPoint&, const MaterialBRDF&,
                                         bool, float4* sum) const override {
        mSamples.push_back({u, v});
        *sum += float4(2.0f);
    }
    mutable std::vector<float2> mSamples;
};

TEST(SamplePatterns, IntegrateALightWithOneSampleInEachCell) {
    const Ref<SampledLight> light(new SampledLight);
    const MaterialBRDF brdf;
    const HitAttributes hit{};
    RenderContext context;
    Ray ray;
    const ShadingPoint point = {{}, {}, {}, {}, ray, hit, context};
    Integrator2D all;
    all.setSamples(6); // 3 x 2
    std::set<std::pair<int, int>> quarters;
    for (ray.mnPass = 0; ray.mnPass < 4; ++ray.mnPass) {
        for (const bool oriented : {true, false}) {
            light->mSamples.clear();
            float4 sum(1.0f);
            if (oriented)
                all.integrateSamples(*light, point, brdf, {}, &sum);
            else
                all.integrateUnorientedSamples(*light, point, brdf, true, &sum);
            EXPECT_FLOAT_EQ(sum.x, 3); // the mean is added
            ASSERT_EQ(light->mSamples.size(), 6u);
            for (int i = 0; i < 6; ++i) {
                const float2 uv = light->mSamples[i];
                EXPECT_EQ(static_cast<int>(uv.x * 3), i / 2);
                EXPECT_EQ(static_cast<int>(uv.y * 2), i % 2);
                quarters.insert({static_cast<int>(uv.x * 6) % 2, static_cast<int>(uv.y * 4) % 2});
            }
            EXPECT_EQ(quarters.size(), ray.mnPass + 1);
        }
    }

    ProgressiveIntegrator2D one;
    one.setSamples(6);
    light->mSamples.clear();
    float4 sum(1.0f);
    one.integrateSamples(*light, point, brdf, {}, &sum);
    EXPECT_EQ(sum.x, 3);
    EXPECT_EQ(light->mSamples.size(), 1u);
}

} // namespace
