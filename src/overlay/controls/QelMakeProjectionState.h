// The projection state of a frame.
#pragma once

#include "records/QelDrawBuffer.h"
#include "records/controls/QelOverlayProjectionState.h"

class QelGLCamera;
struct QelRenderState;

// `camera` is the one that the frame is drawn with, `viewport` where.
QelOverlayProjectionState QelMakeProjectionState(const QelGLCamera& camera,
                                                 const QelRenderState& state,
                                                 const QelOverlayState& overlay,
                                                 const QelRect& viewport);
