// Describes a buffer of pixels: the destination of a render, or the host's answer to a request for
// a texture or an image. Offsets from 90 on belong to the host. The engine chooses the order of the
// channels: a render writes it into `channelPositions`, and a texture request names it there.
#pragma once

#include "records/QelTypes.h"

struct QelImageSize {
    int32_t height;
    int32_t width;
};

struct QelDrawBuffer {
    // The first byte of row 0. All of `tileRect` needs room. Null draws into the framebuffer that
    // the host has bound, with row 0 at y = 0: a window without one shows it upside down. There
    // alpha is 0 where the model is solid, except with `printVolumeView`.
    uint8_t* pixels;
    // From row to row; negative: bottom-up. After a render, 4 a pixel mean bytes and 16 floats. One
    // that gives bytes leaves no gaps between the rows, whatever stood here; ray-traced floats keep
    // them. For textures `pixels` is always the lowest address, the sign only gives the order of
    // the rows.
    int32_t rowBytes;
    QelImageSize sceneSize; // the whole image
    // The part of the image that this buffer holds. In texture requests all zero: the whole image.
    QelRect tileRect;
    uint16_t channelPositions[4]; // of red, green, blue and alpha in a pixel; in bytes or floats
    uint8_t host44[24];
    int32_t bitsPerPixel; // per channel: 8 (bytes) or 32 (floats; a render may still give bytes)
    QelRect allTileRect;  // the render area that `tileRect` is a tile of
    uint8_t rawData;      // texture requests: the pixels are data, not colour
    uint8_t engineBuffer; // texture requests: the host is to fill `pixels`
    uint8_t host90[782];
};

QEL_RECORD_SIZE(QelImageSize, 8);
QEL_RECORD_OFFSET(QelImageSize, width, 4);
QEL_RECORD_SIZE(QelDrawBuffer, 872);
QEL_RECORD_OFFSET(QelDrawBuffer, pixels, 0);
QEL_RECORD_OFFSET(QelDrawBuffer, rowBytes, 8);
QEL_RECORD_OFFSET(QelDrawBuffer, sceneSize, 12);
QEL_RECORD_OFFSET(QelDrawBuffer, tileRect, 20);
QEL_RECORD_OFFSET(QelDrawBuffer, channelPositions, 36);
QEL_RECORD_OFFSET(QelDrawBuffer, bitsPerPixel, 68);
QEL_RECORD_OFFSET(QelDrawBuffer, allTileRect, 72);
QEL_RECORD_OFFSET(QelDrawBuffer, rawData, 88);
QEL_RECORD_OFFSET(QelDrawBuffer, engineBuffer, 89);
