// Tells where in a tile of a picture a mesh may be.
#pragma once

#include "math/shapes/QelFrustum.h"

struct QelDrawItem;
struct QelPassInput;

// Whether no place of the box can be in a picture.
bool QelIsOutsidePicture(const QelSSEBoundingBox& box, const QelSSEMatrix& toClip);

// False for a mesh that lies beside the tile. Whole pictures mostly show everything, so there it is
// always true.
bool QelMayBeInTile(const QelPassInput& pass, const QelDrawItem& item);

// The window of the tile that the mesh lies in. May reach beyond the tile.
QelViewWindow QelWindowAround(const QelPassInput& pass, const QelDrawItem& item);
