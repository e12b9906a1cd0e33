// When a tile of a progressive render has had enough passes.
#pragma once

#include <cstdint>

namespace ZYN {

class Framebuffer;

// Called before each pass of a tile, whose record then holds the changes that the passes before
// brought. True when the tile takes part in the pass: until it had as many passes as its changes
// ask for at that threshold, and never more than the budget. False for a number that no tile has.
bool updateTileConvergence(Framebuffer* framebuffer, int32_t tile, int32_t pass,
                           float errorThreshold, int32_t passBudget);

// The times between which the tile was worked on.
void stampTileStart(Framebuffer* framebuffer, int32_t tile);
void stampTileEnd(Framebuffer* framebuffer, int32_t tile);

} // namespace ZYN
