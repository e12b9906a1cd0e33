// The walk over the scene that most passes are.
#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelGLPass.h"
#include "gl/frame/QelRenderMode.h"

class QelMaterialBinder;

// Draws what the filter lets through, in the order of the display list. The ground and whatever
// only catches shadows have a pass of their own.
void QelDrawScene(const QelGLPass& pass, const QelRenderMode& mode, const QelFaceFilter& filter,
                  QelMaterialBinder& materials);
