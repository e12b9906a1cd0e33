// Decides when a tile of a progressive render has had enough passes.
#pragma once

#include <cstdint>

namespace ZYN {

class Framebuffer;

// Call it before each pass of a tile; its record then has the changes of the passes before. True if
// the tile takes part in the pass: until it has had as many passes as its changes require at that
// threshold, and never more than the budget. False for an invalid number.
bool updateTileConvergence(Framebuffer* framebuffer, int32_t tile, int32_t pass,
                           float errorThreshold, int32_t passBudget);

// Records when the work on a tile starts and ends.
void stampTileStart(Framebuffer* framebuffer, int32_t tile);
void stampTileEnd(Framebuffer* framebuffer, int32_t tile);

} // namespace ZYN
