#pragma once

#include "records/QelHostFunctions.h"

// Compiles the largest surface program that a scene may ask for. False when the host's texts or the
// driver can't do it: OpenGL isn't used then.
bool QelSurfaceShadersWork(QelShaderProviderCallback provider, bool useCg);
