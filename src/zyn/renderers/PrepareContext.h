#pragma once

#include "zyn/renderers/RenderRequest.h"

namespace ZYN {

class Framebuffer;
class RenderContext;
struct RenderSettings;

// Hands the scene to a thread's context for one frame, and builds its ray-query tree if need be.
// False when the scene has geometry but no tree.
bool prepareContext(const RenderRequest& request, Framebuffer* framebuffer,
                    const RenderSettings& settings, RenderContext* context);

} // namespace ZYN
