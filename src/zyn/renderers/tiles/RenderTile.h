#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

class Camera;
class FilmFilter;
class RenderContext;

// The numbers from 0 to 1 that belong to the four paths of a block of pixels in that pass.
float4 drawPixelSamples(RenderContext& context, uint32_t pass, uint32_t x, uint32_t y);

// Renders one tile of the context's region into its framebuffer: one pass, for all views of the
// camera. Tiles are numbered row by row over the region. A tile that needs no more passes is left
// as it is.
void renderTile(RenderContext& context, int32_t tile, FilmFilter& filter, const Camera& camera);

} // namespace ZYN
