// The parameter block of all selectors except 0.
#pragma once

#include "records/QelTypes.h"

struct RenderRecord;

#pragma pack(push, 4) // the host doesn't align the pointer
struct PluginParamBlock {
    uint8_t host0[1332];
    RenderRecord* renderRecord; // may be null
};
#pragma pack(pop)

QEL_RECORD_SIZE(PluginParamBlock, 1340);
QEL_RECORD_OFFSET(PluginParamBlock, renderRecord, 1332);
