/*
 * Checks how many passes a tile is given before it counts as converged, and that the time stamps
 * reach the right tile. The fixture plays the renderer: it asks updateTileConvergence before each
 * pass, then notes a change in the tile's stats, which the next call judges. The expected count is
 * (error / threshold) squared, at least 128 and at most the budget.
 */
#include "zyn/renderers/tiles/TileConvergence.h"

#include <gtest/gtest.h>

#include <limits>

#include "zyn/core/objects/Ref.h"
#include "zyn/framebuffer/Framebuffer.h"

namespace {

using namespace ZYN;

constexpr float kThreshold = 1 / 25.6f;

class TileConvergence : public testing::Test {
protected:
    // 3 by 2 tiles, so the valid numbers are 0 to 5.
    TileConvergence() { mpFramebuffer->setTileGrid(3, 2, 0, 0); }

    // Renders passes that each bring the same change, and counts those that the tile takes part in.
    int countPasses(float error, float threshold, int budget) {
        int pass = 0;
        while (updateTileConvergence(mpFramebuffer.get(), 1, pass, threshold, budget)) {
            float4& noted = mpFramebuffer->getTileStats(1)->mError;
            // Only one channel gets the change, so the count has to follow the largest channel.
            // Max keeps earlier, larger changes, unless the update has cleared them.
            noted = Max(noted, {0, 0, error, 0});
            ++pass;
        }
        return pass;
    }

    const Ref<Framebuffer> mpFramebuffer = new Framebuffer;
};

TEST_F(TileConvergence, ATileTakesThePassesThatItsNoiseNeeds) {
    constexpr float kInfinity = std::numeric_limits<float>::infinity();
    struct {
        float mfError, mfThreshold;
        int mnBudget, mnPasses;
    } const cases[] = {
        {0, kThreshold, 8192, 128},         // nothing changes, which shows after 128 passes
        {0.2f, kThreshold, 8192, 128},      // needs 26
        {0.5f, kThreshold, 8192, 163},      // (0.5 * 25.6)^2
        {0.5f, kThreshold, 150, 150},       // but gets no more
        {0.01f, kThreshold, 81, 81},        // a small budget is used up
        {kInfinity, kThreshold, 8192, 128}, // what can't be counted asks for nothing
        {0.2f, 0, 8192, 128},
        {1000, kThreshold, 200, 200},
    };
    for (const auto& c : cases) {
        // All cases use the same tile, so pass 0 has to clear what the case before left, an
        // infinite error included.
        EXPECT_EQ(countPasses(c.mfError, c.mfThreshold, c.mnBudget), c.mnPasses) << c.mfError;
        const TileStats& stats = *mpFramebuffer->getTileStats(1);
        EXPECT_EQ(stats.mnTargetPasses, c.mnPasses);
        // Asking again after the end is refused and doesn't move the noted last pass.
        EXPECT_FALSE(updateTileConvergence(mpFramebuffer.get(), 1, c.mnPasses + 1, c.mfThreshold,
                                           c.mnBudget));
        EXPECT_EQ(stats.mnLastPass, c.mnPasses);
    }
}

TEST_F(TileConvergence, EarlyPassesForgetTheChangesBeforeThem) {
    TileStats& stats = *mpFramebuffer->getTileStats(1);
    for (int pass : {10, 63, 64, 130}) {
        // Set by hand, because this test runs no pass 0 that would start the tile. 63 and 64 lie
        // on both sides of the point from which changes are kept.
        stats.mbActive = true;
        stats.mError = float4(0.3f);
        updateTileConvergence(mpFramebuffer.get(), 1, pass, kThreshold, 8192);
        EXPECT_EQ(stats.mError.x, pass < 64 ? 0 : 0.3f) << pass;
    }
}

TEST_F(TileConvergence, NumbersThatNoTileHasAreRefused) {
    for (int tile : {-10, -1, 6, 1000}) {
        EXPECT_FALSE(updateTileConvergence(mpFramebuffer.get(), tile, 0, kThreshold, 8192));
        stampTileStart(mpFramebuffer.get(), tile);
        stampTileEnd(mpFramebuffer.get(), tile);
    }
    // The refused numbers must not have been taken for tile 0 instead.
    EXPECT_EQ(mpFramebuffer->getTileStats(0)->mnTargetPasses, 0);

    stampTileStart(mpFramebuffer.get(), 2);
    stampTileEnd(mpFramebuffer.get(), 2);
    const TileStats& stats = *mpFramebuffer->getTileStats(2);
    // Seconds since 1970 are above 1e9, while seconds since the system's start would stay far
    // below it.
    EXPECT_GT(stats.mdStartTime, 1e9);
    EXPECT_GE(stats.mdEndTime, stats.mdStartTime);
}

} // namespace
