// The host's record in the terms of the OpenGL passes.
#pragma once

#include "gl/frame/QelGLTarget.h"
#include "gl/frame/QelSceneInput.h"

struct QelBoundRecord;
struct RenderRecord;

QelSceneInput QelDescribeScene(const QelBoundRecord& bound);

// The tile of the draw buffer, or the host's part of the screen.
QelGLTarget QelDescribeTarget(const RenderRecord& record, uint32_t postProcessing,
                              const QelGLSupports& supports);
