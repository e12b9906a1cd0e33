#include "engine/QelGLEngine.h"

#include "engine/QelEngine.h"

static std::unique_ptr<QelGLEngine> NewEngine() { return std::make_unique<QelEngine>(); }

constinit QelGLEngineFactory QelNewGLEngine = NewEngine;
