// An OpenGL framebuffer of the host's that the overlay draws its widgets into.
#pragma once

#include "records/QelTypes.h"

struct QelHostOffscreenBuffer {
    uint32_t colorTextureID;
    uint32_t framebufferID; // 0xBAAD: none
    uint8_t host8[4];
    uint32_t width;
    uint32_t height;
};

QEL_RECORD_SIZE(QelHostOffscreenBuffer, 20);
QEL_RECORD_OFFSET(QelHostOffscreenBuffer, colorTextureID, 0);
QEL_RECORD_OFFSET(QelHostOffscreenBuffer, framebufferID, 4);
QEL_RECORD_OFFSET(QelHostOffscreenBuffer, width, 12);
QEL_RECORD_OFFSET(QelHostOffscreenBuffer, height, 16);
