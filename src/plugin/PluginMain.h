// The library's entry. Together with the host's records this is all that an integrator needs.
#pragma once

#include <cstdint>

// Does one job for the host.
//
// `selector` names the job (QelPluginSelector). `paramBlock` is an AboutParamBlock for selector 0
// and a PluginParamBlock for all others. `dataSlot` holds 0, or leads to a pointer to the host's
// PluginGlobals. The outcome is a QelHostResult in `result`, and whatever changed in the record.
//
// Selector 123 comes first: without it the others return without an answer. Calls come from one
// thread, one at a time.
extern "C" void PluginMain(int16_t selector, void* paramBlock, intptr_t* dataSlot, int16_t* result);
