// Texts of the host that a material, light, camera, animation node or mesh may carry. The engine
// copies and frees the block but doesn't interpret it. Every text is owned and may be null.
#pragma once

#include "records/QelTypes.h"

struct QelExtensionBlock {
    char* text0;
    char* text1;
    char16_t* wideText2;
    char* text3;
    int32_t value4;
    int32_t pad36;
    char* text5;
    char* text6;
    char* text7;
};

QEL_RECORD_SIZE(QelExtensionBlock, 64);
QEL_RECORD_OFFSET(QelExtensionBlock, text0, 0);
QEL_RECORD_OFFSET(QelExtensionBlock, text1, 8);
QEL_RECORD_OFFSET(QelExtensionBlock, wideText2, 16);
QEL_RECORD_OFFSET(QelExtensionBlock, text3, 24);
QEL_RECORD_OFFSET(QelExtensionBlock, value4, 32);
QEL_RECORD_OFFSET(QelExtensionBlock, text5, 40);
QEL_RECORD_OFFSET(QelExtensionBlock, text6, 48);
QEL_RECORD_OFFSET(QelExtensionBlock, text7, 56);
