// Converts rendered pixels to the format that the host asked for.
#pragma once

#include "records/QelTypes.h"
#include "zyn/zyn.h"

struct QelDrawBuffer;

enum class QelTracedColors {
    Straight,
    Premultiplied, // by alpha; the host gets them straight
    FaceIDs,       // the red channel's bits are a pixel of the host's
};

// False when the host's rows can't hold the tile. Rows that are too short for 32-bit pixels get
// 8-bit ones, and `rowBytes` tells so. `redFirst` is the order of 32-bit pixels; others have blue
// first. `channelPositions` tells the order.
bool QelSettleTracedFormat(QelDrawBuffer* target, bool faceIDs, bool redFirst);

// `x` and `y` are where the plane, of red, green, blue and alpha as floats, holds the tile's first
// pixel. What the plane doesn't hold of the tile becomes empty.
void QelCopyTracedPixels(const ZYN::IFramebuffer& plane, int32_t x, int32_t y,
                         QelTracedColors colors, const QelDrawBuffer& target);
