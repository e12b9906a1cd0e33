#pragma once

#include <cstdint>

struct PluginGlobals;

// Runs the job of one selector and tells the host how it went. No exception leaves it. `globals`
// may be null. The result stays unwritten when the record isn't open yet: selector 123 opens it.
void DispatchSelector(int16_t selector, void* paramBlock, PluginGlobals* globals, int16_t* result);
