// The scene as the ground mirrors it.
#pragma once

#include <optional>

#include "gl/frame/QelGLPass.h"
#include "gl/frame/QelMirrorImage.h"
#include "gl/frame/QelRenderMode.h"

// Nothing when the ground doesn't mirror.
std::optional<QelMirrorImage> QelDrawMirrorImage(const QelGLPass& pass,
                                                 const QelRenderPasses& side);
