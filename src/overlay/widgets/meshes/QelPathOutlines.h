// The outlines from which an object was extruded, dashed over the picture.
#pragma once

#include "overlay/controls/QelControlFrame.h"

struct QelPathOverlay;

void QelDrawPathOutlines(const QelControlFrame& frame);

// Frees the object's paths with all their points, which must come from the shared heap.
void QelReleasePaths(QelPathOverlay* object); // for clients
