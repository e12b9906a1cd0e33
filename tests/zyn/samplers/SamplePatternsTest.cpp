/*
 * Checks where samples are placed: on grids of rows and columns for a light, and along a
 * progressive sequence for the passes of a pixel. That sequence has to be evenly spread within a
 * pixel, unrelated between pixels, bounces and integrators, and the same whether it is computed
 * for a packet or for a single ray. The last test joins both parts by having a light record the
 * places at which an integrator samples it.
 */
#include <gtest/gtest.h>

#include <set>
#include <utility>
#include <vector>

#include "../shading/ShadingParts.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/RayPacket4.h"
#include "zyn/samplers/ProgressiveIntegrator2D.h"
#include "zyn/tracing/RenderContext.h"

namespace {

using namespace ZYN;

TEST(SamplePatterns, CountsAreReducedToRowsTimesColumns) {
    Integrator2D integrator;
    EXPECT_EQ(integrator.getSamples(), 1);
    const Ref<StraightLight> light(new StraightLight);
    // The numbers fit a grid with the whole root as one side and the whole quotient as the other:
    // 32 gives 5 x 6 = 30, and 10 gives 3 x 3 = 9. Above 64 the count stays at 8 x 8, and below 1
    // it becomes 1.
    const int counts[][2] = {{65, 64}, {64, 64}, {36, 36}, {32, 30}, {10, 9}, {5, 4},
                             {3, 3},   {2, 2},   {1, 1},   {0, 1},   {-5, 1}};
    for (const auto& [asked, made] : counts) {
        integrator.setSamples(asked);
        EXPECT_EQ(integrator.getSamples(), made) << asked;
        light->setSamples(asked);
        EXPECT_EQ(light->getSamples(), made) << asked;
    }
}

// In so many cells along each axis lies one of the first `points` samples.
void ExpectEven(const std::vector<float2>& points, int columns, int rows) {
    std::set<std::pair<int, int>> cells;
    for (const float2& p : points) {
        EXPECT_TRUE(p.x >= 0 && p.x < 1 && p.y >= 0 && p.y < 1);
        cells.insert({static_cast<int>(p.x * columns), static_cast<int>(p.y * rows)});
    }
    // The set merges points that share a cell, so equal sizes mean that no two do. As the callers
    // pass as many cells as points, no cell stays empty either.
    EXPECT_EQ(cells.size(), points.size()) << columns << " x " << rows;
}

TEST(SamplePatterns, SuccessiveSamplesOfAPixelAreEvenAtEveryMoment) {
    const ProgressiveIntegrator2D integrator;
    Ray ray;
    for (ray.mnPixelX = 0; ray.mnPixelX < 50; ++ray.mnPixelX) {
        std::vector<float2> points;
        std::set<int> intervals;
        for (ray.mnPass = 0; ray.mnPass < 256; ++ray.mnPass) {
            points.push_back(integrator.sample2DForRay(ray));
            intervals.insert(static_cast<int>(integrator.sample1DForRay(ray) * 256));
            const int count = static_cast<int>(points.size());
            // Evenness is asked for whenever the number of passes is a power of 4.
            if (count != 4 && count != 16 && count != 64 && count != 256) continue;
            // Tries each shape with sides that are powers of 2. For 16 points these are 1 x 16, 2
            // x 8, 4 x 4, 8 x 2 and 16 x 1.
            for (int columns = 1; columns <= count; columns *= 2)
                ExpectEven(points, columns, count / columns);
            // No two of the numbers may share one of 256 equal intervals, so after the last pass
            // each interval holds exactly one.
            EXPECT_EQ(intervals.size(), points.size());
        }
    }
}

// Otherwise a lamp's sample would follow from the place in the lens, or two lamps' from each other.
TEST(SamplePatterns, DifferFromPixelToPixelFromBounceToBounceAndFromLightToLight) {
    // Two integrators stand for two lights; they have to differ even for the same ray.
    const ProgressiveIntegrator2D first, second;
    Ray ray, neighbour, reflected;
    neighbour.mnLane = 1;
    reflected.setCounter(COUNT_REFLECTION, 1);
    constexpr int kPasses = 4096;
    double products[3] = {};
    for (uint32_t pass = 0; pass < kPasses; ++pass) {
        ray.mnPass = neighbour.mnPass = reflected.mnPass = pass;
        const float u = first.sample2DForRay(ray).x - 0.5f;
        products[0] += u * (first.sample2DForRay(neighbour).x - 0.5f);
        products[1] += u * (first.sample2DForRay(reflected).x - 0.5f);
        products[2] += u * (second.sample2DForRay(ray).x - 0.5f);
    }
    // The variance of a uniform number is 1/12, so 12 times the mean product is the correlation.
    // For 4096 independent pairs it strays by about 1/64.
    for (const double product : products)
        EXPECT_NEAR(product / kPasses * 12, 0, 0.12); // the correlation, which is 0.02 by chance
}

// A packet's samples are computed side by side, and its paths go on with their own.
TEST(SamplePatterns, ArePartOfOneSequenceForAPacketAndItsRays) {
    const ProgressiveIntegrator2D integrator;
    RayPacket4 packet;
    packet.mnBlockX = 34;
    packet.mnBlockY = 1002;
    packet.mnPass = 77;
    for (const bool onePixel : {false, true}) {
        packet.mbOnePixel = onePixel;
        const float4 samples = integrator.sample1DForPacket(packet);
        for (uint32_t lane = 0; lane < 4; ++lane) {
            Ray ray;
            ray.mnPixelX = packet.mnBlockX;
            ray.mnPixelY = packet.mnBlockY;
            ray.mnLane = onePixel ? 0 : lane;
            // In a packet for one pixel the lanes are successive passes: pass 77 stands for passes
            // 308 to 311 of lane 0. Otherwise the lanes share pass 77 and differ in their place
            // within the block.
            ray.mnPass = onePixel ? 4 * packet.mnPass + lane : packet.mnPass;
            EXPECT_EQ(samples[lane], integrator.sample1DForRay(ray)) << onePixel << lane;
        }
    }
}

// Remembers where it was sampled.
class SampledLight : public StraightLight {
public:
    void addSampleContribution(float u, float v, const ShadingPoint&, const MaterialBRDF&,
                               const LightTerms&, float4* sum) const override {
        // Adds the same 2 wherever it is sampled, so the mean is 2 for any number of samples. The
        // list is mutable because the method is const.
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
            // Starting at 1 shows that the result is added, not assigned. A sum of the six samples
            // instead of their mean would give 13.
            float4 sum(1.0f);
            if (oriented)
                all.integrateSamples(*light, point, brdf, {}, &sum);
            else
                all.integrateUnorientedSamples(*light, point, brdf, true, &sum);
            EXPECT_FLOAT_EQ(sum.x, 3); // the mean is added
            ASSERT_EQ(light->mSamples.size(), 6u);
            for (int i = 0; i < 6; ++i) {
                const float2 uv = light->mSamples[i];
                // Samples go down one column before they move to the next: sample 3 lies in column
                // 1, row 1.
                EXPECT_EQ(static_cast<int>(uv.x * 3), i / 2);
                EXPECT_EQ(static_cast<int>(uv.y * 2), i % 2);
                // Splits a cell into 2 x 2 quarters and notes which one was taken. The set grows
                // by one per pass, so the samples of a pass share a quarter, oriented or not, and
                // four passes visit all of them.
                quarters.insert({static_cast<int>(uv.x * 6) % 2, static_cast<int>(uv.y * 4) % 2});
            }
            EXPECT_EQ(quarters.size(), ray.mnPass + 1);
        }
    }

    light->mSamples.clear();
    float4 sum(1.0f);
    light->addUnshadowedContribution(point, brdf, {}, &sum); // one for each path
    EXPECT_EQ(sum.x, 3);
    EXPECT_EQ(light->mSamples.size(), 1u);
}

} // namespace
