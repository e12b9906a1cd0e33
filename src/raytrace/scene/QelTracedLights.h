// The host's lights as the ray tracer has them.
#pragma once

#include <optional>

#include "records/QelLight.h"
#include "zyn/zyn.h"

struct QelRaytraceRequest;

// The light of the scene's surroundings, if there is one.
std::optional<QelLight> QelFindTracedSurroundingsLight(const QelRaytraceRequest& request);

// Replaces what the collection holds. Surfaces that glow come first, then the lights that are on;
// what is beyond the collection's 16 places is left out. A print preview has the default lights.
void QelLoadTracedLights(const QelRaytraceRequest& request, bool printPreview,
                         ZYN::IContext& context, const ZYN::IScene& scene,
                         ZYN::ILightCollection* lights);
