#include "zyn/renderers/tiles/TileConvergence.h"

#include <algorithm>

#include "zyn/core/Time.h"
#include "zyn/framebuffer/Framebuffer.h"

namespace ZYN {

// Noise falls with the square root of the passes, so a change of twice the threshold needs four of
// them.
static int32_t countNeededPasses(const float4& error, float threshold) {
    constexpr float kTooMany = 2147483648.0f;
    int32_t needed = 0;
    for (int i = 0; i < 4; ++i) {
        const float ratio = error[i] / threshold;
        const float passes = ratio * ratio;
        if (passes < kTooMany) needed = std::max(needed, static_cast<int32_t>(passes));
    }
    return needed;
}

bool updateTileConvergence(Framebuffer* framebuffer, int32_t tile, int32_t pass,
                           float errorThreshold, int32_t passBudget) {
    TileStats* const stats = framebuffer->getTileStats(tile);
    if (!stats) return false;

    if (pass == 0) stats->mbActive = true;
    if (stats->mbActive) {
        stats->mnLastPass = pass;
        const int32_t needed = countNeededPasses(stats->mError, errorThreshold);
        // Early changes say little, so at first a tile continues as long as the budget allows.
        const bool known = pass >= Framebuffer::kMaxTilePasses && needed <= passBudget;
        const int32_t limit = known ? needed : passBudget;
        stats->mbActive = pass < limit;
        stats->mnTargetPasses = std::max(pass, limit);
    }
    // The first passes always make large changes, so they don't add up; later ones do.
    if (pass < Framebuffer::kMinTilePasses) stats->mError = float4(0.0f);
    return stats->mbActive;
}

void stampTileStart(Framebuffer* framebuffer, int32_t tile) {
    if (TileStats* stats = framebuffer->getTileStats(tile)) stats->mdStartTime = GetTime();
}

void stampTileEnd(Framebuffer* framebuffer, int32_t tile) {
    if (TileStats* stats = framebuffer->getTileStats(tile)) stats->mdEndTime = GetTime();
}

} // namespace ZYN
