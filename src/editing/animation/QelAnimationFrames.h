// Reads and writes the transform of an animation node at a frame.
#pragma once

#include "records/animation/QelAnimation.h"

// The node's matrix at a frame, rotated and scaled about the pivot. Frames outside the keys use the
// nearest key.
QelMatrix QelAnimationEvaluateFrame(const QelAnimation& node, int frame, const QelVector3& pivot);

// Writes a matrix into the position, rotation and scale keys of a frame. Tracks without that frame
// are left alone.
void QelAnimationSetKeyFromMatrix(const QelMatrix& matrix, int frame, QelAnimation* node);
