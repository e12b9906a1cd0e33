// Makes the record by which the host turns mouse drags into movements in the scene.
#pragma once

#include "records/QelDrawBuffer.h"
#include "records/controls/QelOverlayProjectionState.h"

class QelGLCamera;
struct QelRenderState;

// `camera` and `viewport` are those that the frame is drawn with.
QelOverlayProjectionState QelMakeProjectionState(const QelGLCamera& camera,
                                                 const QelRenderState& state,
                                                 const QelOverlayState& overlay,
                                                 const QelRect& viewport);
