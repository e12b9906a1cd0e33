// Reads and writes where an animation node stands at a frame.
#pragma once

#include "records/animation/QelAnimation.h"

// The node's matrix at a frame, turned and scaled about the pivot. A frame outside the keys takes
// the nearest one.
QelMatrix QelAnimationEvaluateFrame(const QelAnimation& node, int frame, const QelVector3& pivot);

// Writes a matrix into the position, rotation and scale keys of a frame. Tracks without that frame
// stay as they are.
void QelAnimationSetKeyFromMatrix(const QelMatrix& matrix, int frame, QelAnimation* node);
