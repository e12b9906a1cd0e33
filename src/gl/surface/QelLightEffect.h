// How much a light matters, to choose the strongest when there are too many.
#pragma once

#include "records/QelBoundingBox9.h"

struct QelGLCachedLight;

// By the light that arrives in the box of what is lit. Those that miss it come last, the brighter
// ones before the others. The view doesn't count: lights mustn't change while somebody turns it.
float QelGetLightEffect(const QelGLCachedLight& light, const QelBoundingBox9& lit);
