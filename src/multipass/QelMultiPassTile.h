// The square of the picture that a drawn style works on at a time.
//
// Programs of a style read beyond the pixel that they colour, to find outlines. So the square has a
// border around the tile, and only the tile's pixels are kept.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelTypes.h"
#include "records/engine/QelPostProcessing.h"

struct QelMultiPassTile {
    // In pixels of the whole picture. At most QEL_MULTI_PASS_BUFFER_SIZE on each side.
    explicit QelMultiPassTile(const QelRect& tile);

    // From the square, with (0, 0) in its first row, to fractions of the render area.
    QelSSEMatrix ToDocument(const QelRect& renderArea) const;

    QelRect tile;
    QelRect square; // round the tile
};
