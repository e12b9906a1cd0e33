// The size of one scene unit in the host's document.
#pragma once

#include "records/QelTypes.h"

struct QelDocumentScaleRecord {
    uint64_t host0;
    double scale; // millimetres
    int32_t unit; // QelPrintUnit that the document shows
    int32_t host20;
    int32_t host24;
    uint8_t pad28[4];
};

QEL_RECORD_SIZE(QelDocumentScaleRecord, 32);
QEL_RECORD_OFFSET(QelDocumentScaleRecord, host0, 0);
QEL_RECORD_OFFSET(QelDocumentScaleRecord, scale, 8);
QEL_RECORD_OFFSET(QelDocumentScaleRecord, unit, 16);
QEL_RECORD_OFFSET(QelDocumentScaleRecord, host20, 20);
QEL_RECORD_OFFSET(QelDocumentScaleRecord, host24, 24);
