// The ground, and all else that is seen only by the shadows and mirror images on it.
#pragma once

#include "gl/frame/QelGLPass.h"
#include "gl/frame/QelMirrorImage.h"
#include "gl/frame/QelRenderMode.h"

// `mirror` may be null.
void QelDrawCatchers(const QelGLPass& pass, const QelRenderPasses& side,
                     const QelMirrorImage* mirror);
