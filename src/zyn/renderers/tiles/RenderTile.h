#pragma once

#include <cstdint>

namespace ZYN {

class Camera;
class FilmFilter;
class RenderContext;

// Renders one pass of a tile of the context's region into its framebuffer, for all views of the
// camera. Tiles are numbered row by row over the region. Skips tiles that need no more passes.
void renderTile(RenderContext& context, int32_t tile, FilmFilter& filter, const Camera& camera);

} // namespace ZYN
