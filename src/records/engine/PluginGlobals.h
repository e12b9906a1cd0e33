// The host's data slot is zero or points to a pointer to this.
#pragma once

#include "records/QelTypes.h"

#pragma pack(push, 2) // the host may have no more than these ten bytes
struct PluginGlobals {
    void* paramBlock; // of the current call
    int16_t result;   // QelHostResult
};
#pragma pack(pop)

QEL_RECORD_SIZE(PluginGlobals, 10);
QEL_RECORD_OFFSET(PluginGlobals, paramBlock, 0);
QEL_RECORD_OFFSET(PluginGlobals, result, 8);
