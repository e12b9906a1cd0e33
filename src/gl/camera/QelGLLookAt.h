// For clients; nothing in the library calls it.
#pragma once

#include "records/QelTypes.h"

// From here on, what is drawn is seen from `eye`, with `centre` in the middle of the picture.
// Multiplies the model-view matrix.
void QelGLMultLookAt(const QelVector3& eye, const QelVector3& centre, const QelVector3& up);
