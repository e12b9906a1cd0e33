/*
 * Draws bins and grid cells by weight and compares how often they come up, and the probabilities
 * reported, with the weights themselves. The samplers follow one order of calls: set the size,
 * fill in the values, compute the integral tables, then draw. MakeGrid() does this for the
 * two-dimensional cases. The last tests turn to a polygonal iris, first its weight at single
 * points and then its table of points drawn in advance.
 */
#include "zyn/samplers/AreaSampler.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "../TraceRecorder.h"
#include "zyn/core/objects/Ref.h"
#include "zyn/samplers/ProceduralIrisSampler.h"

namespace {

using namespace ZYN;

// Takes the weights row by row: 12 weights at a width of 3 make 4 rows. The width must not be 0,
// and weights beyond the last full row are left out.
Ref<AreaSampler> MakeGrid(int32_t width, const std::vector<float>& weights) {
    const Ref<AreaSampler> sampler(new AreaSampler);
    const auto height = static_cast<int32_t>(weights.size()) / width;
    sampler->setSize(width, height);
    for (int32_t i = 0; i < width * height; ++i)
        sampler->setValue(i % width, i / width, weights[i]);
    sampler->computeIntegralTables();
    return sampler;
}

TEST(ImportanceSampler, MapsSharesOfTheTotalToBins) {
    ImportanceSampler1D sampler;
    sampler.createIntegralTable(4);
    const float weights[] = {1, 2, 0, 5};
    std::copy_n(weights, 4, sampler.getValues());
    sampler.computeIntegral();
    EXPECT_EQ(sampler.getTotal(), 8);
    // The running sums are 0, 1, 3, 3 and 8. findIndex() gives the upper end of the bin in which a
    // value falls, so 2 lies between 1 and 3 and yields 2. sampleIndex() gives the bin itself.
    // Values beyond the total end at the last one.
    EXPECT_EQ(sampler.findIndex(0.5f), 1);
    EXPECT_EQ(sampler.findIndex(2), 2);
    EXPECT_EQ(sampler.findIndex(7), 4);
    EXPECT_EQ(sampler.findIndex(99), 4);
    EXPECT_EQ(sampler.sampleIndex(99), 3);

    int32_t bin;
    float fraction;
    // 0.25 of the total of 8 is 2, which is 1 past the start of bin 1 and so half of its weight 2.
    // The place is (1 + 0.5) / 4 = 0.375.
    EXPECT_NEAR(sampler.sampleContinuous(0.25f, &bin, &fraction), 0.375f, 1e-5f); // half of bin 1
    EXPECT_EQ(bin, 1);
    EXPECT_NEAR(fraction, 0.5f, 1e-5f);
}

TEST(ImportanceSampler, StaysInTheSquareAroundBinsWithoutWeight) {
    // Besides empty bins, the rows hold weights that nearly vanish in the running sum. A fraction
    // found by dividing by such a weight could easily leave its bin.
    const std::vector<float> rows[] = {
        {1, 0, 0, 1}, {1, 1e-7f, 0, 1}, {0, 0, 0, 0}, {0, 1, 0, 0}, {0, 1e-30f, 0, 1e30f}};
    for (const auto& weights : rows) {
        ImportanceSampler1D sampler;
        sampler.createIntegralTable(4);
        std::copy(weights.begin(), weights.end(), sampler.getValues());
        sampler.computeIntegral();
        const auto check = [&](float x) {
            int32_t bin;
            float fraction;
            const float place = sampler.sampleContinuous(x, &bin, &fraction);
            // A failed ASSERT leaves just the lambda, so the loops go on with the next number.
            ASSERT_TRUE(place >= 0 && place <= 1 && bin >= 0 && bin < 4) << x << " " << place;
        };
        for (float x = 0; x <= 1; x += 1e-4f)
            check(x);
        // All floats around the step from the first bin to the last.
        for (float x = 0.4999f; x < 0.5001f; x = std::nextafter(x, 1.0f))
            check(x);
        check(0x1.000012p-1f);
        // The steps of 1e-4 add up with rounding and need not land on 1.
        check(1);
    }
}

TEST(AreaSampler, DrawsPointsAsOftenAsTheirCellsWeigh) {
    const std::vector<float> weights = {1, 0, 3, 2, 6, 0, 0, 0, 0, 4, 4, 0};
    const Ref<AreaSampler> sampler = MakeGrid(3, weights);
    std::vector<int> hits(weights.size());
    constexpr int kSteps = 400;
    // Goes through the centres of a 400 x 400 grid instead of random numbers, so the counts are
    // the same in each run.
    for (int i = 0; i < kSteps * kSteps; ++i) {
        const float u = (i % kSteps + 0.5f) / kSteps;
        const float v = (i / kSteps + 0.5f) / kSteps;
        float probability;
        const float2 p = sampler->sampleWithProbability(u, v, &probability);
        const int cell = static_cast<int>(p.y * 4) * 3 + static_cast<int>(p.x * 3);
        // at() comes before the plain indexing below: a point with y = 1 would give a cell past
        // the end and throws here.
        ++hits.at(cell);
        EXPECT_NEAR(probability, weights[cell] / 20, 1e-6f);
        // The density is the probability divided by the cell's area of 1/12. The cell of weight 6
        // has probability 0.3 and density 3.6.
        EXPECT_NEAR(sampler->pdf(p.x, p.y), weights[cell] * 12 / 20, 1e-5f);
        const float2 same = sampler->sample(u, v);
        EXPECT_TRUE(same.x == p.x && same.y == p.y);
    }
    for (size_t cell = 0; cell < weights.size(); ++cell)
        EXPECT_NEAR(hits[cell] / float(kSteps * kSteps), weights[cell] / 20, 0.01f) << cell;
}

TEST(AreaSampler, BoundsTheDensityAroundAPoint) {
    // Densities are the weights: their mean is 1.
    const Ref<AreaSampler> sampler = MakeGrid(8, {9, 1, 1, 1, 1, 1, 1, 1, //
                                                  0, 0, 0, 0, 0, 0, 0, 0});
    EXPECT_FLOAT_EQ(sampler->pdf(0, 0), 9);
    EXPECT_FLOAT_EQ(sampler->pdf(1, 1), 0);
    EXPECT_FLOAT_EQ(sampler->pdfBilinear(0, 0), 9);
    // Halfway between the first two columns the upper row gives (9 + 1) / 2 = 5, and halfway to
    // the row of zeros 2.5 is left.
    EXPECT_FLOAT_EQ(sampler->pdfBilinear(0.5f / 7, 0.5f), 2.5f);
    // The zeros lie in the second row, which v = 0.1 already takes in. With v = 0 in the next
    // check it stays out.
    EXPECT_FLOAT_EQ(sampler->pdfMin(0.05f, 0.1f), 0);
    EXPECT_FLOAT_EQ(sampler->pdfMin(1, 0), 1); // the last column stands for itself
    EXPECT_FLOAT_EQ(sampler->pdfMax(0.99f, 0, false), 1);
    // The 9 is found in the first column alone, so with the flag set the bound reaches across the
    // right edge to the left one.
    EXPECT_FLOAT_EQ(sampler->pdfMax(0.99f, 0, true), 9);
    // u = 0.3 lies in the third of 8 columns, so the bound reaches at least two columns to the
    // left.
    EXPECT_FLOAT_EQ(sampler->pdfMax(0.3f, 0.5f, false), 9);
}

TEST(AreaSampler, WithoutWeightsOrCellsStillAnswers) {
    const Ref<AreaSampler> dark = MakeGrid(2, {0, 0, 0, 0});
    const float2 p = dark->sample(0.7f, 1);
    EXPECT_TRUE(p.x >= 0 && p.x <= 1 && p.y >= 0 && p.y <= 1);
    // The total is 0 here, and the density has to be 0 rather than the result of 0 / 0.
    EXPECT_EQ(dark->pdf(0.5f, 0.5f), 0);

    TraceRecorder trace;
    const Ref<AreaSampler> empty(new AreaSampler);
    empty->setSize(0, 4);
    empty->computeIntegralTables();
    // Starts at 1 to show that the sampler writes the 0 itself.
    float probability = 1;
    EXPECT_EQ(empty->sampleWithProbability(0.5f, 0.5f, &probability).x, 0);
    EXPECT_EQ(probability, 0);
    EXPECT_EQ(empty->findIndexU(0.5f, 0) + empty->sampleIndexU(0.5f, 0) + empty->findIndexV(1), 0);
    EXPECT_EQ(empty->getIntegralU(0, 0), 0);

    empty->setSize(2, 2); // usable again, and after a release as well
    empty->release();
    empty->setSize(2, 2);
    empty->setValue(1, 1, 1);
    empty->computeIntegralTables();
    // The one weight sits in the right column, whose middle is 0.75.
    EXPECT_NEAR(empty->sample(0.5f, 0.5f).x, 0.75f, 1e-5f);
}

TEST(IrisSampler, WeighsAPolygonThatDimsOutwards) {
    const Ref<ProceduralIrisSampler> iris(new ProceduralIrisSampler);
    EXPECT_EQ(iris->getValue(0.5f, 0.5f), 1);
    // The point is 0.3 from the centre, and 0.3 squared is 0.09; 0.32 is twice 0.4 squared. With 0
    // as the first argument, the same point is not dimmed at all.
    EXPECT_FLOAT_EQ(iris->getValue(0.5f, 0.8f), std::exp(-0.09f / 0.32f));
    EXPECT_EQ(iris->getValue(0, 0), 0);
    EXPECT_EQ(Ref(new ProceduralIrisSampler(0))->getValue(0.5f, 0.8f), 1);
    EXPECT_EQ(Ref(new ProceduralIrisSampler(0.4f, 2))->getValue(0, 0), 1);
}

TEST(IrisSampler, PresampledPointsBelongToTheQuartersOfTheSquare) {
    constexpr int32_t kQuarterLog2 = 14;
    constexpr uint32_t kQuarter = 1 << kQuarterLog2;
    const Ref<ProceduralIrisSampler> iris(new ProceduralIrisSampler);
    iris->prepare();
    iris->allocateSampleTable(kQuarterLog2);
    iris->computeSampleTable();
    float mean[4] = {};
    uint32_t outside = 0; // a random number of exactly 0 leads to the square's edge
    for (uint32_t i = 0; i < 4 * kQuarter; ++i) {
        // The points are centred on 0, so the first two quarters of the table, with a negative
        // mean of y, belong to the lower half and the last two to the upper.
        const float4& p = iris->getPresampled(i);
        outside += std::hypot(p.x, p.y) > 0.99f;
        mean[i / kQuarter] += p.y / kQuarter;
    }
    // Allows 16 strays at most among the 65536 points.
    EXPECT_LT(outside, kQuarter / 1000);
    EXPECT_LT(mean[0], -0.2f);
    EXPECT_NEAR(mean[0], mean[1], 0.05f);
    EXPECT_GT(mean[2], 0.2f);
    EXPECT_NEAR(mean[2], mean[3], 0.05f);
}

} // namespace
