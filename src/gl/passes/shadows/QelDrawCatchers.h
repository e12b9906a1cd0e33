// Draws the ground, and other surfaces that show nothing but shadows and reflections.
#pragma once

#include "gl/frame/QelMirrorImage.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"

// Whether any of it is to be drawn with the faces of this side of the scene. A cut doesn't reach
// the ground, so it belongs to one side alone.
bool QelShowsCatchers(const QelPassInput& pass, const QelRenderMode& mode);

// `mirror` may be null.
void QelDrawCatchers(const QelPassInput& pass, const QelRenderMode& mode,
                     const QelMirrorImage* mirror);
