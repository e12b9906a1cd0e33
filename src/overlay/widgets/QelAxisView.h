// A picture of nothing but the handles, through a camera of the host's.
#pragma once

#include "overlay/widgets/QelAxisModel.h"

class QelGLCamera;

void QelDrawAxisView(const QelControlFrame& frame, const QelGLCamera& camera,
                     const QelAxisWidgetColorTable& colors);
