// Decides how a frame will be made, or refuses it, before anything is drawn.
#pragma once

#include "engine/plan/QelFramePlan.h"
#include "engine/plan/QelGLReadiness.h"
#include "records/QelDrawBuffer.h"
#include "scene/frame/QelBoundRecord.h"

// Throws QEL_ERROR_MEMORY when the frame lacks its scene.
QelFramePlan QelPlanFrame(const QelBoundRecord& bound, const QelGLReadiness& gl);

// What is to be done with the pixels that OpenGL draws: QelPostProcessing. `hasGlass` tells whether
// some material lets light through.
uint32_t QelPlanPostProcessing(const QelBoundRecord& bound, const QelFramePlan& plan,
                               bool hasGlass);

// Whether the picture goes straight to the host's screen. Those of controls and of the unrolled
// texture go into its item buffer when they are numbers.
bool QelGoesToScreen(const RenderRecord& record);

// The pixels that OpenGL draws for the buffer's tile, with the extra columns of a lens sheet.
QelImageSize QelGetOffscreenSize(const QelFramePlan& plan, const QelDrawBuffer& buffer);
// Whether it can draw them at once.
bool QelFitsOffscreenBuffer(const QelFramePlan& plan, const QelDrawBuffer& buffer);

// Throws QEL_ERROR_RENDER_ABORTED when the buffer or the image has no usable size.
void QelCheckDrawBuffer(const QelDrawBuffer& buffer);

// False, and a line in the log, when the scene's boxes can't be right or an axis widget can't be
// drawn. Boxes without extent along an axis get some.
bool QelCanRender(const QelBoundRecord& bound, const QelGLReadiness& gl);

// How many views a multi-view picture has: at least 2.
int QelGetLenticularViewCount(const QelRenderState& state);
