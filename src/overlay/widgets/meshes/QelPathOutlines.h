// The outlines from which an object was extruded, dashed over the picture.
#pragma once

#include "overlay/controls/QelControlFrame.h"

void QelDrawPathOutlines(const QelControlFrame& frame);
