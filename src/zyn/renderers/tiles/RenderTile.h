#pragma once

#include <cstdint>

namespace ZYN {

class Camera;
class FilmFilter;
class RenderContext;

// Renders one tile of the context's region into its framebuffer: one pass, for all views of the
// camera. Tiles are numbered row by row over the region. A tile that needs no more passes is left
// as it is.
void renderTile(RenderContext& context, int32_t tile, FilmFilter& filter, const Camera& camera);

} // namespace ZYN
