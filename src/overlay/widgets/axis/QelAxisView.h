// A picture of nothing but the handles, through a camera of the host's.
#pragma once

#include "overlay/widgets/axis/QelAxisModel.h"

class QelGLCamera;

void QelDrawAxisView(const QelControlFrame& frame, const QelGLCamera& camera,
                     const QelAxisWidgetColorTable& colors);
