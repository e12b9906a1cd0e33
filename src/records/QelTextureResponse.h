// A texture as the host delivered it.
#pragma once

#include "records/QelDrawBuffer.h"

struct QelTextureResponse {
    QelDrawBuffer textureBuffer;
    int32_t channelCount;
    QelImageSize stripSize; // of one strip of a texture that is fetched in strips
    QelImageSize wholeSize; // of the host's texture, before any cap or rounding
    uint8_t pad892[4];
};

QEL_RECORD_SIZE(QelTextureResponse, 896);
QEL_RECORD_OFFSET(QelTextureResponse, textureBuffer, 0);
QEL_RECORD_OFFSET(QelTextureResponse, channelCount, 872);
QEL_RECORD_OFFSET(QelTextureResponse, stripSize, 876);
QEL_RECORD_OFFSET(QelTextureResponse, wholeSize, 884);
