// Tells what a tile of a picture doesn't show.
#pragma once

struct QelDrawItem;
struct QelPassInput;
class QelSSEBoundingBox;
struct QelSSEMatrix;

// Whether no place of the box can be in a picture.
bool QelIsOutsidePicture(const QelSSEBoundingBox& box, const QelSSEMatrix& toClip);

// False for a mesh that lies beside the tile. Whole pictures mostly show everything, so there it is
// always true.
bool QelMayBeInTile(const QelPassInput& pass, const QelDrawItem& item);
