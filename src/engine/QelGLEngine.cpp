#include "engine/QelGLEngine.h"

// There is no renderer yet that an engine could drive.
static std::unique_ptr<QelGLEngine> NewNoEngine() { return nullptr; }

constinit QelGLEngineFactory QelNewGLEngine = NewNoEngine;
