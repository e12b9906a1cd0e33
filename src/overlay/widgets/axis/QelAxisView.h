// Draws only the handles, through the host's camera.
#pragma once

#include "overlay/widgets/axis/QelAxisModel.h"

class QelGLCamera;

void QelDrawAxisView(const QelControlFrame& frame, const QelGLCamera& camera,
                     const QelAxisWidgetColorTable& colors);
