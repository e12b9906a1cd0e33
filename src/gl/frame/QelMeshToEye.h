#pragma once

#include "math/matrix/QelMatrix.h"

struct QelDrawItem;
struct QelGLView;

// From the points of a mesh to eye space, as the view sees them: by the mirror too, if it has one.
QelSSEMatrix QelMeshToEye(const QelGLView& view, const QelDrawItem& item);
