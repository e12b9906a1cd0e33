#pragma once

#include "zyn/renderers/RenderRequest.h"

namespace ZYN {

class Framebuffer;
class RenderContext;
class Scene;
struct RenderSettings;

// Gives the scene to a thread's context for one frame, and builds its ray-query tree if necessary.
// False if the scene has geometry but no tree.
bool prepareContext(Scene& scene, const RenderRequest& request, Framebuffer* framebuffer,
                    const RenderSettings& settings, RenderContext* context);

} // namespace ZYN
