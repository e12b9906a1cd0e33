// Converts pictures from and to other layouts: a plane for each colour, a mask, or rows with
// padding. For clients; nothing in the library calls it.
#pragma once

#include "stereo/QelViewPictures.h"

struct QelPlane {
    uint8_t* pixels = nullptr; // a byte for each, the top row first
    size_t rowBytes = 0;
};

struct QelPlanes {
    int width, height;
    QelPlane red, green, blue;
    QelPlane alpha = {}; // without one everything is solid

    // In one block, one below the other.
    static QelPlanes Stacked(int width, int height, uint8_t* pixels, size_t rowBytes);
    // One for all three colours.
    static QelPlanes Grey(int width, int height, uint8_t* pixels, size_t rowBytes);
};

// Red comes first in the picture.
QelSharedPicture QelJoinPlanes(const QelPlanes& planes);
void QelSplitIntoPlanes(const QelViewPicture& picture, const QelPlanes& planes);

// A solid grey picture, in the depth of the mask. Null without a mask. `stride` is the number of
// its pixels from row to row.
QelSharedPicture QelMakeMaskPicture(int width, int height, const uint8_t* mask, size_t stride);
QelSharedPicture QelMakeMaskPicture(int width, int height, const float* mask, size_t stride);

// Four channels for each pixel. What lies behind the rows stays.
QelSharedPicture QelCopyFromRows(int width, int height, int bitsPerChannel, const void* pixels,
                                 size_t rowBytes);
void QelCopyToRows(const QelViewPicture& picture, void* pixels, size_t rowBytes);
