// Which side of a triangle is its front, and whether the other one is drawn.
#pragma once

#include "math/matrix/QelSSEMatrix.h"

// Pictures are drawn upside down, so that the first row of pixels is read first, and nodes may
// mirror their mesh: both turn the order of the corners round.
void QelSetFrontFaces(const QelSSEMatrix& meshToClip);
void QelCullBackFaces(bool cull);
