// The projection state of a frame.
#pragma once

#include "records/controls/QelOverlayProjectionState.h"

class QelGLCamera;
struct QelRenderState;

// `camera` is the one that the frame is drawn with.
QelOverlayProjectionState QelMakeProjectionState(const QelGLCamera& camera,
                                                 const QelRenderState& state,
                                                 const QelOverlayState& overlay);
