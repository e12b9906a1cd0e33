// The parameter block of selector 0.
#pragma once

#include "records/QelTypes.h"

struct AboutParamBlock {
    void** platformData; // its first word is the host's main window
    void* basicSuite;    // for the host's dialog library
};

QEL_RECORD_SIZE(AboutParamBlock, 16);
QEL_RECORD_OFFSET(AboutParamBlock, platformData, 0);
QEL_RECORD_OFFSET(AboutParamBlock, basicSuite, 8);
